// Starts the local services and the app, and prints the address to open.
import { spawn } from 'node:child_process'
import { once } from 'node:events'
import { createServer } from 'node:net'
import { ensurePackages } from './packages.mjs'

process.env.PORT ??= '5173'
process.env.BACKEND_PORT ??= '5180'

const isFree = (port) =>
  new Promise((resolve) => {
    const probe = createServer()
    probe.once('error', () => resolve(false))
    probe.listen(port, 'localhost', () => probe.close(() => resolve(true)))
  })

for (const name of ['PORT', 'BACKEND_PORT']) {
  const port = Number(process.env[name])
  if (await isFree(port)) continue
  console.error(`Port ${port} is taken. Choose another, for example: ${name}=${port + 100} npm start`)
  process.exit(1)
}

ensurePackages()

const services = spawn(process.execPath, ['--import', 'tsx', 'backend/main.ts'], {
  stdio: ['inherit', 'inherit', 'inherit', 'ipc'],
})
let app
let isEnding = false
async function end(code) {
  if (isEnding) return
  isEnding = true
  services.kill('SIGTERM')
  await app?.close()
  process.exit(code)
}
services.on('exit', (code, signal) => {
  if (isEnding) return
  // Damaged data can end a process before it says anything.
  const reason = signal ? ` (${signal}). If that happens again, their data may be damaged` : ''
  console.error(`The services have ended${reason}.`)
  void end(code || 1)
})
process.on('SIGINT', () => end(0))
process.on('SIGTERM', () => end(0))

await once(services, 'message')
const { createServer: createApp } = await import('vite')
app = await createApp({ logLevel: 'warn' })
await app.listen()
console.log(`Mivra is open at http://localhost:${process.env.PORT}`)
