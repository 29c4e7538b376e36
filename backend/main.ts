import { FIRST_PHONE } from './seed/accounts'
import { startBackend } from './start'

const port = Number(process.env.BACKEND_PORT || 5180)
const dataFolder = process.env.BACKEND_DATA || `.data/${port}`
const controls = process.env.BACKEND_CONTROLS === '1'

try {
  const { close } = await startBackend({ port, dataFolder, controls })
  console.log(`Sign in with phone number ${FIRST_PHONE} and code 1234.`)
  for (const signal of ['SIGINT', 'SIGTERM'])
    process.once(signal, () => void close().then(() => process.exit(0)))
} catch (error) {
  const isTaken = (error as NodeJS.ErrnoException).code === 'EADDRINUSE'
  console.error(isTaken ? `Port ${port} is taken. Set BACKEND_PORT to a free one.` : error)
  process.exit(1)
}
