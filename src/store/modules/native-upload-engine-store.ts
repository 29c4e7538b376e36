import type { PickRequest, StartRequest } from '@contract/shell'
import { defineStore } from 'pinia'
import { onScopeDispose, reactive, ref } from 'vue'
import { bus } from '@/kit/bus'
import { logger } from '@/kit/log'
import {
  addNativeEngineListeners,
  buildObjectKey,
  createTasksFromUris,
  CREDENTIAL_FAILURE,
  disposeTaskArtifacts,
  EngineError,
  getTaskSnapshot,
  hasNativeUploadEngine,
  MAX_UPLOAD_SIZE,
  type NativeTaskSnapshot,
  pickAndCreateTasks,
  type PickTasksResult,
  sizeLimitText,
  startTasks,
  UPLOAD_ERROR,
} from '@/utils/native-upload-engine'
import { happenedWithin } from '@/utils/time-window'
import {
  advance,
  type EndedState,
  hasEnded,
  isRunning,
  type Measured,
  newRecord,
  resting,
  type TaskRecord,
  type UploadTask,
} from '@/utils/upload-task'
import { type TosCredential, useTosCredentialStore } from './tos-credential'
import { useUserStore } from './user'

declare module '@/kit/bus' {
  interface BusEvents {
    /** An upload has ended. Sent once for each end; a task that is started again ends again. */
    'tos-upload-task-terminal': UploadTerminalEvent
  }
}

export interface UploadTerminalEvent {
  taskId: string
  state: EndedState
  /** The address of the stored file. */
  url?: string
  errorCode?: string
  errorMessage?: string
}

const ANNOUNCE_DELAY = 300
const POLL_INTERVAL = 1000
const MAX_POLLS = 60
const MAX_ENDED_TASKS = 80
const ENDED_TASK_LIFETIME = 30 * 60_000
const INTERRUPTED = {
  state: 'error',
  errorCode: UPLOAD_ERROR.Interrupted,
  errorMessage: '上传任务已中断，请重试',
} as const
const log = logger('[NativeUploadEngine]')

/**
 * All uploads of the app. They go on when their page has closed. A task that has ended stays so until it is started
 * again, whatever the engine still reports.
 */
export const useUploadTaskStore = defineStore(
  'nativeUploadEngineTasks',
  () => {
    const user = useUserStore()
    const credentials = useTosCredentialStore()
    const tasks = ref<Record<string, TaskRecord>>({})
    /** Not saved, because it changes many times a second. */
    const progress = reactive(new Map<string, Measured>())
    /**
     * Steps count what happens in this run. Here stands the step at which a task was registered or last started, or
     * `Infinity` while the engine hasn't accepted the start. What the engine reported before that step is about an
     * earlier upload of the same file.
     */
    const startSteps = new Map<string, number>()
    let lastStep = 0
    const nextStep = () => ++lastStep
    let stopListening: (() => void) | undefined
    let pollTimer: ReturnType<typeof setTimeout> | undefined
    let pollCount = 0
    /** Until the user chooses files, tasks that are unknown here are left from an earlier run. */
    let areUnknownOld = true

    const isOwn = ({ userId }: TaskRecord) => !userId || userId === user.userInfo?.id
    function ownTask(taskId: string): TaskRecord | undefined {
      const task = tasks.value[taskId]
      return task && isOwn(task) ? task : undefined
    }

    /** Undefined for a task that was removed or belongs to another user. */
    function getTask(taskId: string): UploadTask | undefined {
      const task = ownTask(taskId)
      return task && { ...task, ...(progress.get(taskId) ?? resting(task.url ? 100 : 0, task.size)) }
    }

    function change(task: TaskRecord, values: Partial<TaskRecord>): void {
      Object.assign(task, values, { updatedAt: Date.now() })
    }

    /** Opens the engine's picker. The new tasks must still be registered. */
    function pickTasks(request: PickRequest): Promise<PickTasksResult> {
      areUnknownOld = false
      return pickAndCreateTasks(request)
    }

    /** Adds tasks that aren't started yet. Replaces ended ones with the same ids. */
    function registerNativeEngineTasks(snapshots: NativeTaskSnapshot[]): void {
      for (const snapshot of snapshots) {
        const { taskId } = snapshot
        const former = tasks.value[taskId]
        if (former && !isOwn(former)) continue
        startSteps.set(taskId, nextStep())
        progress.delete(taskId)
        tasks.value[taskId] = newRecord(snapshot, user.userInfo?.id ?? '', former)
      }
    }

    function announce(taskId: string): void {
      const task = ownTask(taskId)
      if (!task || task.isAnnounced || !hasEnded(task.state)) return
      task.isAnnounced = true
      const { state, url, errorCode, errorMessage } = task
      bus.emit('tos-upload-task-terminal', { taskId, state, url, errorCode, errorMessage })
    }
    /** If the task is started again before that, this end isn't announced. */
    const announceSoon = (taskId: string) => void setTimeout(announce, ANNOUNCE_DELAY, taskId)

    function end(
      task: TaskRecord,
      { state, url = '', errorCode = '', errorMessage }: NativeTaskSnapshot,
    ): void {
      const isStored = state === 'success' && url !== ''
      const message = errorMessage || (state === 'cancelled' ? '上传已取消' : '上传失败')
      if (isStored) change(task, { state, url })
      else change(task, { state: state === 'cancelled' ? state : 'error', errorCode, errorMessage: message })
      progress.set(task.taskId, resting(isStored ? 100 : 0, task.size))
    }

    /** Takes over what the engine has reported about a task at this step. */
    function follow(report: NativeTaskSnapshot, step = nextStep()): void {
      const task = tasks.value[report.taskId]
      if (!task || hasEnded(task.state) || step < (startSteps.get(task.taskId) ?? 0)) return
      if (hasEnded(report.state)) {
        end(task, report)
        return announceSoon(task.taskId)
      }
      const state = isRunning(report.state) ? report.state : 'pending'
      // Writing less often saves the phone's storage.
      if (task.state !== state) change(task, { state })
      const last = progress.get(task.taskId) ?? resting(0)
      const isSending = state === 'uploading'
      progress.set(
        task.taskId,
        isSending ? advance(last, report) : resting(0, Number(report.totalBytes) || 0),
      )
    }

    const followTo = (state: EndedState) => (report: NativeTaskSnapshot) => follow({ ...report, state })

    function initialize(): void {
      stopListening ??= addNativeEngineListeners({
        'native-upload-state': (report) => follow(report),
        'native-upload-progress': (report) => follow(report),
        'native-upload-complete': followTo('success'),
        'native-upload-error': followTo('error'),
        'native-upload-cancelled': followTo('cancelled'),
      })
    }

    /** Catches up with the engine: events may have been lost, and the app may have been ended. */
    async function syncTaskSnapshot(): Promise<void> {
      initialize()
      const step = nextStep()
      const snapshot = await getTaskSnapshot().catch((error: EngineError) => log.warn(error.message))
      if (!snapshot) return
      if (areUnknownOld) disposeUnknown(snapshot)
      areUnknownOld = false
      for (const report of snapshot) follow(report, step)
      const running = new Set(snapshot.filter(({ state }) => isRunning(state)).map(({ taskId }) => taskId))
      for (const task of Object.values(tasks.value)) {
        const isInterrupted = !startSteps.has(task.taskId) && !running.has(task.taskId)
        if (isInterrupted && !hasEnded(task.state)) end(task, { ...task, ...INTERRUPTED })
        if (hasEnded(task.state) && !task.isAnnounced) announceSoon(task.taskId)
      }
      deleteOldTasks()
    }

    /** Left by a run that ended while the user was choosing files. */
    function disposeUnknown(snapshot: NativeTaskSnapshot[]): void {
      const unknown = snapshot.map(({ taskId }) => taskId).filter((taskId) => !tasks.value[taskId])
      if (unknown.length) void disposeInEngine(unknown, true)
    }

    const disposeInEngine = (taskIds: string[], cleanupSource: boolean): Promise<void> =>
      disposeTaskArtifacts({ taskIds, cancelActive: true, cleanupSource, removeRecord: true }).catch(
        (error: EngineError) => log.warn(error.message),
      )

    function deleteOldTasks(): void {
      const ended = Object.values(tasks.value).filter(({ state }) => hasEnded(state))
      if (ended.length <= MAX_ENDED_TASKS) return
      ended.sort((one, other) => other.updatedAt - one.updatedAt)
      const old = ended.filter(
        ({ updatedAt }, index) => index >= MAX_ENDED_TASKS || !happenedWithin(ENDED_TASK_LIFETIME, updatedAt),
      )
      if (!old.length) return
      // A draft may still show the file.
      void disposeInEngine(
        old.map(({ taskId }) => taskId),
        false,
      )
      for (const { taskId } of old) forget(taskId)
    }

    function forget(taskId: string): void {
      delete tasks.value[taskId]
      progress.delete(taskId)
      startSteps.delete(taskId)
    }

    function schedulePoll(): void {
      const isNeeded = Object.values(tasks.value).some(({ state }) => isRunning(state))
      if (pollTimer || !isNeeded || pollCount >= MAX_POLLS) return
      pollTimer = setTimeout(async () => {
        pollTimer = undefined
        pollCount++
        await syncTaskSnapshot()
        schedulePoll()
      }, POLL_INTERVAL)
    }

    /**
     * Starts new, failed and cancelled tasks. Returns the error if they couldn't start; the tasks show it too. Running
     * and finished tasks aren't started again.
     */
    async function startUploadTasks(taskIds: string[]): Promise<EngineError | undefined> {
      initialize()
      const idle = taskIds
        .map(ownTask)
        .filter((task) => task !== undefined)
        .filter(({ state }) => !isRunning(state) && state !== 'success')
      const groups = [idle.filter(({ isKms }) => isKms), idle.filter(({ isKms }) => !isKms)]
      const errors = await Promise.all(groups.filter(({ length }) => length).map(start))
      return errors.find((error) => error !== undefined)
    }

    async function start(group: TaskRecord[]): Promise<EngineError | undefined> {
      const wasRefused = group.some(({ errorCode, errorMessage }) =>
        CREDENTIAL_FAILURE.test(`${errorCode} ${errorMessage}`),
      )
      for (const task of group) {
        startSteps.set(task.taskId, Infinity)
        change(task, { state: 'waiting', errorCode: '', errorMessage: '' })
        progress.set(task.taskId, resting(0, task.size))
      }
      /** Without those that were removed or refused meanwhile. */
      const waiting = () =>
        group.filter((task) => tasks.value[task.taskId] === task && task.state === 'waiting')
      try {
        if (!hasNativeUploadEngine())
          throw new EngineError(UPLOAD_ERROR.PluginUnavailable, '原生上传引擎不可用，请重新打包后重试')
        // The session may have ended on another phone: then the call for a new one tells the user.
        const credential = await credentials.ensureCredentialReadyForUpload(group[0]!.isKms, wasRefused)
        await createMissingTasks(waiting())
        const ready = await startWaiting(waiting, credential)
        for (const { taskId } of ready) startSteps.set(taskId, nextStep())
        for (const task of ready) task.isAnnounced = false
        pollCount = 0
        schedulePoll()
        return undefined
      } catch (failure) {
        const { code = UPLOAD_ERROR.StartFailed, message } = failure as EngineError
        log.warn('uploads not started:', code, message)
        for (const task of waiting()) fail(task, code, message)
        return new EngineError(code, message)
      }
    }

    /**
     * The engine refuses a whole group if one of its tasks is gone: the user may remove a photo at any moment. Then the
     * others are started without it. Returns the started tasks.
     */
    async function startWaiting(
      waiting: () => TaskRecord[],
      credential: TosCredential,
    ): Promise<TaskRecord[]> {
      for (;;) {
        const group = waiting()
        if (!group.length) return group
        try {
          await startTasks(startRequest(group, credential))
          return group
        } catch (error) {
          if (waiting().length === group.length) throw error
        }
      }
    }

    /** A task from an older run, or one that the app has registered itself, may be unknown to the engine. */
    async function createMissingTasks(group: TaskRecord[]): Promise<void> {
      const known = new Set((await getTaskSnapshot()).map(({ taskId }) => taskId))
      const missing = group.filter(({ taskId }) => !known.has(taskId))
      if (!missing.length) return
      const uris = missing.map(({ taskId, previewUri, fileName, mimeType }) => ({
        uri: previewUri,
        clientTaskId: taskId,
        fileName,
        mimeType,
      }))
      const { tasks: created = [], skippedBySize } = await createTasksFromUris({
        uris,
        maxSize: MAX_UPLOAD_SIZE,
      })
      const refused = missing.filter(({ taskId }) => !created.some((task) => task.taskId === taskId))
      for (const task of refused) {
        if (skippedBySize) fail(task, UPLOAD_ERROR.FileTooLarge, sizeLimitText())
        else fail(task, UPLOAD_ERROR.CreateFailed, '创建上传任务失败')
      }
    }

    /** A task that is sent again keeps its name in the storage, so that the file is stored once. */
    function startRequest(group: TaskRecord[], credential: TosCredential): StartRequest {
      const { headers, objectKeyPrefix, ...access } = credential
      for (const task of group) {
        if (!task.objectKey || !task.objectKey.startsWith(objectKeyPrefix))
          change(task, { objectKey: buildObjectKey(objectKeyPrefix, task.fileName, task.mediaType) })
      }
      return {
        ...access,
        taskIds: group.map(({ taskId }) => taskId),
        compressImage: true,
        compressVideo: false,
        tasks: group.map(({ taskId, objectKey, isKms }) => ({ taskId, objectKey, headers, isKms })),
      }
    }

    /** For a task that can't be started. */
    function fail(task: TaskRecord, errorCode: string, errorMessage: string): void {
      end(task, { taskId: task.taskId, state: 'error', errorCode, errorMessage })
      announce(task.taskId)
    }

    /**
     * Stops and deletes tasks, for files that were removed or whose page is done with them. `cleanupSource` also
     * deletes the app's copies of the files.
     */
    const disposeUploadTasks = (taskIds: string[], { cleanupSource = false } = {}): Promise<void> =>
      dispose(taskIds.filter(ownTask), cleanupSource)

    async function dispose(taskIds: string[], cleanupSource: boolean): Promise<void> {
      if (!taskIds.length) return
      await disposeInEngine(taskIds, cleanupSource)
      taskIds.forEach(forget)
    }

    /** For a closed account, whose session may have ended before. */
    function disposeTasksOf(userId: string): Promise<void> {
      const taskIds = Object.keys(tasks.value).filter((taskId) => tasks.value[taskId]!.userId === userId)
      return dispose(taskIds, true)
    }

    /** At the end of a session. Nobody could tell later whose they are. */
    function forgetOwnerless(): void {
      for (const { taskId, userId } of Object.values(tasks.value)) if (!userId) forget(taskId)
    }
    bus.on('user:session-ended', forgetOwnerless)
    onScopeDispose(() => {
      stopListening?.()
      clearTimeout(pollTimer)
    })

    return {
      tasks,
      getTask,
      pickTasks,
      registerNativeEngineTasks,
      startUploadTasks,
      disposeUploadTasks,
      disposeTasksOf,
      forgetOwnerless,
      syncTaskSnapshot,
    }
  },
  { persist: { pick: ['tasks'] } },
)
