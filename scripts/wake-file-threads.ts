import { stat } from 'node:fs'

/**
 * Before version 2.41 the C library of Linux can lose a wake-up (glibc bug 25847). A file operation of Node then waits
 * for ever, and with it the tests. The next operation wakes it.
 */
setInterval(() => stat('.', () => {}), 1000).unref()
