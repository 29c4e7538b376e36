// Starts the played services and the app, and prints the one address to open.
import { spawn } from 'node:child_process'
import { createServer } from 'node:net'
import { ensurePackages } from './packages.mjs'

const port = process.env.PORT ?? '5173'
const backendPort = process.env.BACKEND_PORT ?? '5180'

const isFree = (number) =>
  new Promise((resolve) => {
    const probe = createServer()
    probe.once('error', () => resolve(false))
    probe.listen(Number(number), 'localhost', () => probe.close(() => resolve(true)))
  })

for (const [name, number] of [
  ['PORT', port],
  ['BACKEND_PORT', backendPort],
]) {
  if (await isFree(number)) continue
  console.error(
    `Port ${number} is taken. Choose another with ${name}=…, for example: ${name}=${Number(number) + 100} npm start`,
  )
  process.exit(1)
}

ensurePackages()

const env = { ...process.env, PORT: port, BACKEND_PORT: backendPort }
const services = spawn(process.execPath, ['--import', 'tsx', 'backend/main.ts'], { stdio: 'inherit', env })

const { createServer: createApp } = await import('vite')
Object.assign(process.env, env)
const app = await createApp({ logLevel: 'warn', mode: 'development' })
await app.listen()
console.log(`Mivra is open at http://localhost:${port}`)

let isEnding = false
async function end(code) {
  if (isEnding) return
  isEnding = true
  services.kill('SIGTERM')
  await app.close()
  process.exit(code)
}
services.on('exit', (code) => end(code ?? 0))
process.on('SIGINT', () => end(0))
process.on('SIGTERM', () => end(0))
