import { trace } from './controls'

type Level = 'plain' | 'info' | 'debug' | 'warn' | 'error'
const print = {
  plain: console.log,
  info: console.info,
  debug: console.debug,
  warn: console.warn,
  error: console.error,
}

let isQuiet = () => false

/** Plain, info and debug lines are not printed while `quiet` holds; warnings and errors always are. */
export function silencePlainLines(quiet: () => boolean): void {
  isQuiet = quiet
}

/** Lines of one subject: `const log = logger('[UserStore]')`. Never hand it tokens, passwords or whole bodies. */
export function logger(tag: string) {
  const write =
    (level: Level) =>
    (...parts: unknown[]) => {
      trace('log', level, [tag, ...parts])
      if (level === 'warn' || level === 'error' || !isQuiet()) print[level](tag, ...parts)
    }
  return {
    plain: write('plain'),
    info: write('info'),
    debug: write('debug'),
    warn: write('warn'),
    error: write('error'),
  }
}
