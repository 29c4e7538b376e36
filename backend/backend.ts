import { createAdaptorServer, type ServerType } from '@hono/node-server'
import type { Hono } from 'hono'
import { once } from 'node:events'
import type { AddressInfo } from 'node:net'
import { WebSocketServer } from 'ws'
import type { SealedRequest } from '../contract/envelope'
import { api } from './api'
import { LONGEST_BODY } from './body'
import type { Env } from './faults'
import { Orders, type LogEntry } from './orders'
import { seed, type SeedName } from './seed'
import { web } from './web'
import { removeOrphans } from './storage'
import { Store } from './store'

export interface Options {
  /** 0 takes any free one. */
  port: number
  dataFolder: string
  /** Lets tests order faults, move the clock and read the log under "/stand-in/". */
  controls?: boolean
}

/** The running services: their memory, their clock, and what tests have ordered. */
export class Backend {
  readonly orders = new Orders()
  /** Where the calls go. */
  readonly apiOrigin: string
  /** Where stored objects and web pages lie: another origin, as with real services. */
  readonly webOrigin: string
  readonly store: Store

  constructor(
    port: number,
    readonly dataFolder: string,
    readonly hasControls: boolean,
  ) {
    this.apiOrigin = `http://localhost:${port}`
    this.webOrigin = `http://127.0.0.1:${port}`
    this.store = new Store(dataFolder, this.webOrigin, () => this.seeded('demo'))
  }

  get state() {
    return this.store.state
  }

  /** Milliseconds. */
  now(): number {
    return Date.now() + this.state.settings.clock_offset
  }

  seeded(name: SeedName) {
    return seed(name, { webOrigin: this.webOrigin, now: Math.floor(Date.now() / 1000) })
  }

  /** Remembers a call for tests to read; without controls nothing is kept. */
  note(path: string, headers: Headers, body: string, envelope?: SealedRequest): LogEntry {
    const { ephem_pub, salt, nonce } = envelope ?? {}
    const entry = {
      at: this.now(),
      path,
      headers: Object.fromEntries(headers),
      body,
      ephem_pub,
      salt,
      nonce,
    }
    if (this.hasControls) this.orders.note(entry)
    return entry
  }
}

const listen = async (server: ServerType, port: number, host: string) => {
  server.listen(port, host)
  await once(server, 'listening')
  return (server.address() as AddressInfo).port
}

const isWithoutIPv6 = (error: unknown) =>
  ['EADDRNOTAVAIL', 'EAFNOSUPPORT'].includes((error as NodeJS.ErrnoException).code ?? '')

/** Starts all services in this process, reachable from this machine only. Rejects when the port is taken. */
export async function startBackend({ port: wanted, dataFolder, controls = false }: Options) {
  const hosts = new Map<string, Hono<Env>>()
  const fetch = (request: Request, env: object) =>
    hosts.get(new URL(request.url).hostname)?.fetch(request, env) ??
    new Response('Unknown host', { status: 421 })

  // "localhost" may mean either address.
  const newServer = () =>
    createAdaptorServer({
      fetch,
      websocket: { server: new WebSocketServer({ noServer: true, maxPayload: LONGEST_BODY }) },
    })
  const servers = [newServer(), newServer()] as const
  const port = await listen(servers[0], wanted, '127.0.0.1')
  try {
    await listen(servers[1], port, '::1')
  } catch (error) {
    if (!isWithoutIPv6(error)) {
      servers[0].close()
      throw error
    }
  }
  const backend = new Backend(port, dataFolder, controls)
  removeOrphans(backend)
  hosts.set('localhost', api(backend)).set('127.0.0.1', web(backend))

  const close = async () => {
    backend.orders.clear()
    for (const server of servers) {
      server.close()
      if ('closeAllConnections' in server) server.closeAllConnections()
    }
    await backend.store.save()
  }
  return { port, backend, close }
}
