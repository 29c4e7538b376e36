import type { TimeDirection } from '@contract/key-days'
import { EnvConfig } from '@/config/env'
import type { useBugly } from '@/hooks/use-bugly'
import { askPlugin } from '@/kit/ask-plugin'
import { causeSyntaxError } from '@/kit/errors'
import { pause } from '@/kit/pause'
import { plugin } from '@/kit/plugins'
import { info } from '@/kit/system'
import { useUserStore } from '@/store/modules/user'
import { crashLogger, reportCrashException } from '@/utils/global-error'
import { call } from '@/utils/request'

/** What the page writes, and a toast. */
type TestResult = [text: string, toast?: string]

export interface CrashTest {
  title: string
  /** In messages, if it isn't the title. */
  label?: string
  run: () => TestResult | Promise<TestResult>
}

export interface CrashTestGroup {
  title: string
  tests: CrashTest[]
  isDanger?: boolean
}

const TAG = 'BuglyTestPage'
/** Errors that nobody handles come after the tap's own work. */
const ERROR_DELAY = 200

const writeLog = (level: 'info' | 'warn' | 'error', name: string): CrashTest => ({
  title: `写入 ${name} 日志`,
  run: () => {
    crashLogger[level](TAG, `Bugly ${level} log test`)
    return [`写入 ${name} 日志：成功`, `${name} 日志已写入`]
  },
})

/** An error that only the app's own handlers for uncaught errors meet. */
const uncaught = (title: string, name: string, toast: string, cause: () => void): CrashTest => ({
  title,
  run: () => {
    setTimeout(cause, ERROR_DELAY)
    return [`已安排${name}，请观察全局异常上报`, `即将触发${toast}`]
  },
})

async function writeData(): Promise<TestResult> {
  if (!plugin('Bugly-Crash')?.putUserData) return ['写入自定义数据失败：原生方法不可用']
  const value = String(Date.now())
  const answer = await askPlugin('Bugly-Crash', 'putUserData', ['bugly_test_timestamp', value])
  return [`写入自定义数据：${answer?.success ? `成功（${value}）` : '失败'}`]
}

function reportCaught(): TestResult {
  const { message, stack } = new Error('Bugly caught exception test')
  reportCrashException(message, stack, 'from bugly test page')
  return ['上报捕获异常：已调用', '异常上报已调用']
}

/** The service knows neither this key day nor this direction. */
async function callWrongly(): Promise<TestResult> {
  const wrong = { id: 'bugly-invalid-keyday-id', time_direction: 999 as TimeDirection }
  const [error, answer] = await call('key_days/info', wrong, { isShowToast: false })
  if (!error) return [`调用错误参数接口：接口未报错，返回 ${JSON.stringify(answer ?? {})}`, '接口未报错']
  return [`调用错误参数接口：已返回异常（${error.message || (error.code ?? 'unknown')}）`, '接口异常已触发']
}

export function crashTests(bugly: ReturnType<typeof useBugly>): CrashTestGroup[] {
  async function start(): Promise<TestResult> {
    const isReady = await bugly.init()
    return [`检查初始化状态：${isReady ? '成功' : '失败'}`, isReady ? '初始化已就绪' : '初始化失败']
  }

  async function syncUser(): Promise<TestResult> {
    const id = useUserStore().userInfo?.id
    if (!id) return ['同步用户 ID 失败：当前无登录用户', '当前无登录用户']
    return (await bugly.setUserId(id))
      ? [`同步用户 ID：成功（${id}）`, 'userId 已同步']
      : ['同步用户 ID：失败或已同步过', 'userId 未更新']
  }

  async function syncApp(): Promise<TestResult> {
    const { appVersion = '', appVersionCode = '' } = info()
    const isDone = await bugly.setAppInfo({
      channel: EnvConfig.appChannel,
      versionName: appVersion,
      versionCode: String(appVersionCode),
    })
    return [`同步版本与渠道：${isDone ? '成功' : '失败'}`, isDone ? 'App 信息已同步' : '同步失败']
  }

  return [
    {
      title: '基础验证',
      tests: [
        { title: '检查初始化状态', run: start },
        { title: '同步当前用户 ID', label: '同步用户 ID', run: syncUser },
        { title: '同步版本与渠道', run: syncApp },
        { title: '写入自定义数据', run: writeData },
      ],
    },
    {
      title: '日志与异常',
      tests: [
        ...[writeLog('info', 'Info'), writeLog('warn', 'Warn'), writeLog('error', 'Error')],
        { title: '上报捕获异常', run: reportCaught },
      ],
    },
    {
      title: '业务异常验证',
      tests: [
        { title: '调用错误参数接口', run: callWrongly },
        uncaught('触发运行时 SyntaxError', '运行时 SyntaxError', ' SyntaxError', causeSyntaxError),
        uncaught('触发未捕获 Promise 异常', '未捕获 Promise 异常', ' Promise 异常', () => {
          void Promise.reject(new Error('Bugly unhandled promise rejection test'))
        }),
        uncaught('触发异步全局异常', '异步全局异常', '全局异常', () => {
          throw new Error('Bugly async global error test')
        }),
      ],
    },
  ]
}

/** Time in which the page shows the text, before the app stops. */
const PAINT_TIME = 50

export const fatalTests = (announce: (text: string) => void): CrashTest[] => {
  const fatal = (method: 'testJavaCrash' | 'testAnr', label: string, warning: string) => async () => {
    const crashes = plugin('Bugly-Crash')
    if (!crashes?.[method]) return [`${label} 失败：原生方法不可用`] as TestResult
    announce(warning)
    await pause(PAINT_TIME)
    crashes[method]()
    return [warning] as TestResult
  }
  return [
    { title: '触发 Java Crash', run: fatal('testJavaCrash', '触发 Java Crash', '即将触发 Java Crash') },
    {
      title: '触发 ANR（卡死 30 秒）',
      label: '触发 ANR',
      run: fatal('testAnr', '触发 ANR', '即将触发 ANR，主线程会卡住约 30 秒'),
    },
  ]
}
