import { readBody } from '../body'
import { faulty } from '../faults'
import type { Site } from '../site'

/** The receiver of usage events: takes single probes and batches, and keeps them only for tests to read. */
export const analytics: Site = (app, backend) => {
  app.post('/analytics/:form{sync_xcx|data_debug}', faulty(backend, 'analytics'), async (context) => {
    const { form } = context.req.param()
    backend.note(`analytics/${form}`, context.req.raw.headers, await readBody(context.env.incoming))
    return context.json({ code: 0 })
  })
}
