import { faulty } from '../faults'
import type { Site } from '../site'

const PACKAGE_BYTES = 3 * 1024 * 1024

/** Update packages: whichever version is asked for, with a size that lets its progress be seen. */
export const packages: Site = (app, backend) => {
  app.get('/packages/:name{[\\w.-]+}', faulty(backend, 'package'), (context) => {
    const { name } = context.req.param()
    return context.body(Buffer.alloc(PACKAGE_BYTES, `${name}\n`), 200, {
      'content-type': 'application/octet-stream',
    })
  })
}
