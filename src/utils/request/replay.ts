interface WaitingCall {
  order: number
  /** Resolves when the call was sent or has failed. */
  send: () => Promise<void>
}

const waiting: WaitingCall[] = []
let isRunning = false

/** Sends calls again in their first order, without waiting for answers. */
export function sendInOrder<T>(order: number, run: (onSent: () => void) => Promise<T>): Promise<T> {
  return new Promise((resolve, reject) => {
    const send = () => new Promise<void>((sent) => run(sent).then(resolve, reject).finally(sent))
    waiting.push({ order, send })
    if (!isRunning) void sendAll()
  })
}

async function sendAll(): Promise<void> {
  isRunning = true
  // Wait one tick, so that all waiting calls are queued before sorting.
  await Promise.resolve()
  while (waiting.length) {
    waiting.sort((a, b) => a.order - b.order)
    await waiting.shift()!.send()
  }
  isRunning = false
}
