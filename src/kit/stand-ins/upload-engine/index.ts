export type * from './records'

/** An object or its JSON text. */
type Answer = (answer: unknown) => void

/** Requests are JSON texts, ids are plain. Progress and results come as native events. */
export interface UploadEnginePlugin {
  getCapabilities(answer: Answer): void
  pickAndCreateTasks(request: string, answer: Answer): void
  createTasksFromUris(request: string, answer: Answer): void
  getTaskSnapshot(answer: Answer): void
  startTasks(request: string, answer: Answer): void
  cancelTask(taskId: string, answer: Answer): void
  clearTask(taskId: string, answer: Answer): void
  cleanupSourceFiles(request: string, answer: Answer): void
  disposeTaskArtifacts(request: string, answer: Answer): void
  downloadFiles(request: string, answer: Answer): void
  cancelDownload(taskId: string, answer: Answer): void
}

declare module '../../plugins' {
  interface Plugins {
    'native-upload-engine': UploadEnginePlugin
  }
}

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

// Each part loads when it is first used.
const tasks = () => import('./tasks')
const picking = () => import('./picking')
const uploads = () => import('./uploads')
const downloads = () => import('./downloads')

const method =
  <Engine>(load: () => Promise<Engine>, run: (engine: Engine, request: string) => object | Promise<object>) =>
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
