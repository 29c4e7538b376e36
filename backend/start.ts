import { once } from 'node:events'
import type { AddressInfo } from 'node:net'
import { createAdaptorServer, type ServerType } from '@hono/node-server'
import type { Hono } from 'hono'
import { WebSocketServer } from 'ws'
import { Backend } from './records/backend'
import { seed } from './seed'
import { api } from './server/api'
import { LONGEST_BODY } from './server/body'
import type { Env } from './server/faults'
import { web } from './server/web'

export interface Options {
  /** 0 takes any free one. */
  port: number
  dataFolder: string
  /** Lets tests add faults, move the clock and read the log under "/stand-in/". */
  controls?: boolean
}

const listen = async (server: ServerType, port: number, host: string) => {
  server.listen(port, host)
  await once(server, 'listening')
  return (server.address() as AddressInfo).port
}

const isWithoutIPv6 = (error: unknown) =>
  ['EADDRNOTAVAIL', 'EAFNOSUPPORT'].includes((error as NodeJS.ErrnoException).code ?? '')

/**
 * Starts all services in this process, reachable from this machine only. Rejects when the port is taken or the
 * data can't be used.
 */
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
  const endServers = () => {
    for (const server of servers) {
      server.close()
      if ('closeAllConnections' in server) server.closeAllConnections()
    }
  }
  try {
    const port = await listen(servers[0], wanted, '127.0.0.1')
    await listen(servers[1], port, '::1').catch((error) => {
      if (!isWithoutIPv6(error)) throw error
    })
    const backend = new Backend(port, dataFolder, controls, (webOrigin) => seed('demo', webOrigin))
    hosts.set('localhost', api(backend)).set('127.0.0.1', web(backend))
    const close = async () => {
      backend.controls.clear()
      endServers()
      await backend.store.close()
    }
    return { port, backend, close }
  } catch (error) {
    endServers()
    throw error
  }
}
