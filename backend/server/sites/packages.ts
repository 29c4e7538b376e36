import { signUpdate } from '../../records/secrets'
import { faulty } from '../faults'
import type { Site } from '../site'

const PACKAGE_BYTES = 3 * 1024 * 1024

const contentOf = (name: string) => Buffer.alloc(PACKAGE_BYTES, `${name}\n`)
export const signatureOf = (name: string) => signUpdate(contentOf(name))

/** Update packages: whichever version is asked for, with a size that lets its progress be seen. */
export const packages: Site = (app, backend) => {
  app.get('/packages/:name{[\\w.-]+}', faulty(backend, 'package'), (context) => {
    const { name } = context.req.param()
    return context.body(contentOf(name), 200, {
      'content-type': 'application/octet-stream',
    })
  })
}
