interface Waiting {
  order: number
  /** Ends when the call has been sent, or has failed before. */
  send: () => Promise<void>
}

const waiting: Waiting[] = []
let isRunning = false

/** Sends one call after the other, the one that was made first going first. Nobody waits for another one's answer. */
export function inOrder<T>(order: number, run: (tellSent: () => void) => Promise<T>): Promise<T> {
  return new Promise((resolve, reject) => {
    const send = () => new Promise<void>((sent) => run(sent).then(resolve, reject).finally(sent))
    waiting.push({ order, send })
    if (!isRunning) void sendAll()
  })
}

async function sendAll(): Promise<void> {
  isRunning = true
  // Everybody who waited for the same refresh joins before the first one leaves.
  await Promise.resolve()
  while (waiting.length) {
    waiting.sort((a, b) => a.order - b.order)
    await waiting.shift()!.send()
  }
  isRunning = false
}
