interface Waiting {
  order: number
  run: () => Promise<void>
}

const waiting: Waiting[] = []
let isRunning = false

/** Runs one after the other, the call that was made first going first. */
export function inOrder<T>(order: number, run: () => Promise<T>): Promise<T> {
  return new Promise((resolve, reject) => {
    waiting.push({ order, run: () => run().then(resolve, reject) })
    if (!isRunning) void runAll()
  })
}

async function runAll(): Promise<void> {
  isRunning = true
  // Everybody who waited for the same refresh joins before the first one leaves.
  await Promise.resolve()
  while (waiting.length) {
    waiting.sort((a, b) => a.order - b.order)
    await waiting.shift()!.run()
  }
  isRunning = false
}
