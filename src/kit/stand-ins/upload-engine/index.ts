import type { EngineAnswer, UploadEnginePlugin } from '@contract/shell'

const CAPABILITIES = {
  success: true,
  version: 1,
  vault: true,
  pickMedia: true,
  pickCamera: true,
  pickFile: true,
  tosUpload: true,
  tosDownload: true,
}

// Each part loads when it is first used, and `tasks` before those that import it: Safari doesn't wait for an `await`
// at the top of a module that another import is already loading.
let loading: Promise<typeof import('./tasks')> | undefined
const tasks = () => (loading ??= import('./tasks').finally(() => (loading = undefined)))
const picking = () => tasks().then(() => import('./picking'))
const uploads = () => tasks().then(() => import('./uploads'))
const downloads = () => import('./downloads')

type Answer = (answer: EngineAnswer) => void

const method =
  <Engine>(
    load: () => Promise<Engine>,
    run: (engine: Engine, request: string) => EngineAnswer | Promise<EngineAnswer>,
  ) =>
  async (request: string, answer: Answer): Promise<void> => {
    const work = load().then((engine) => run(engine, request))
    answer(await work.catch(({ message }: Error) => ({ success: false, errorMessage: message })))
  }

export const uploadEngine = (): UploadEnginePlugin => ({
  getCapabilities: (answer) => answer(CAPABILITIES),
  getTaskSnapshot: (answer) => void method(tasks, ({ snapshot }) => snapshot())('', answer),
  pickAndCreateTasks: method(picking, ({ pick }, request) => pick(JSON.parse(request))),
  createTasksFromUris: method(picking, ({ create }, request) => create(JSON.parse(request))),
  startTasks: method(uploads, ({ start }, request) => start(JSON.parse(request))),
  cancelTask: method(uploads, ({ cancel }, taskId) => cancel(taskId)),
  clearTask: method(uploads, ({ clear }, taskId) => clear(taskId)),
  cleanupSourceFiles: method(uploads, ({ dispose }, request) =>
    dispose({ ...JSON.parse(request), cleanupSource: true }),
  ),
  disposeTaskArtifacts: method(uploads, ({ dispose }, request) => dispose(JSON.parse(request))),
  downloadFiles: method(downloads, ({ start }, request) => start(JSON.parse(request))),
  cancelDownload: method(downloads, ({ cancel }, taskId) => cancel(taskId)),
})
