import { ownFolder } from './records/own-folder'
import { UnusableData } from './records/store'
import { FIRST_PHONE } from './seed/accounts'
import { startBackend } from './start'

const port = Number(process.env.BACKEND_PORT || 5180)
const controls = process.env.BACKEND_CONTROLS === '1'

/** What whoever has started the services can mend is told in a sentence; all else with the place in the code. */
function tell(error: unknown) {
  if ((error as NodeJS.ErrnoException).code === 'EADDRINUSE')
    return `Port ${port} is taken. Set BACKEND_PORT to a free one.`
  return error instanceof UnusableData ? error.message : error
}

try {
  const dataFolder = process.env.BACKEND_DATA || (await ownFolder())
  const { close } = await startBackend({ port, dataFolder, controls })
  console.log(`Sign in with phone number ${FIRST_PHONE} and code 1234.`)
  process.send?.('ready')
  for (const signal of ['SIGINT', 'SIGTERM'])
    process.once(signal, () => void close().then(() => process.exit(0)))
} catch (error) {
  console.error(tell(error))
  process.exit(1)
}
