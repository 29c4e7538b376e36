import { trace } from './controls'

type Level = 'plain' | 'info' | 'warn' | 'error'
const print = {
  plain: console.log,
  info: console.info,
  warn: console.warn,
  error: console.error,
}

let isSilenced = () => false

/** Plain and info lines aren't printed while `isSilent` returns true; warnings and errors always are. */
export function silencePlainLines(isSilent: () => boolean): void {
  isSilenced = isSilent
}

/** Logs with a tag: `const log = logger('[UserStore]')`. Never log tokens, passwords or whole bodies. */
export function logger(tag: string) {
  const write =
    (level: Level) =>
    (...parts: unknown[]) => {
      trace('log', level, [tag, ...parts])
      if (level === 'warn' || level === 'error' || !isSilenced()) print[level](tag, ...parts)
    }
  return {
    plain: write('plain'),
    info: write('info'),
    warn: write('warn'),
    error: write('error'),
  }
}
