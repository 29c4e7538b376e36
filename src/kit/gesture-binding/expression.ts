/**
 * Expressions that say where an element is: `0.8+min(abs(x)/500, 1)*0.2`. They know the finger's way `x` and `y`, in
 * px, and the time `t`, in ms. They are read by the parser below and never run as code.
 */
export type Variables = Record<'x' | 'y' | 't', number>
type Value = number | string
type Part = (variables: Variables) => Value
type Operators = Record<string, (one: Value, other: Value) => Value>

const TOKEN = /\s*((?:\d+\.?\d*|\.\d+)(?:e[+-]?\d+)?|'[^']*'|[a-z]\w*|[<>=!]=|[-+*/<>?:(),])/iy

/** From the weakest to the strongest. */
const OPERATORS: Operators[] = [
  {
    '<': (one, other) => Number(one < other),
    '>': (one, other) => Number(one > other),
    '<=': (one, other) => Number(one <= other),
    '>=': (one, other) => Number(one >= other),
    '==': (one, other) => Number(one === other),
    '!=': (one, other) => Number(one !== other),
  },
  { '+': (one, other) => Number(one) + Number(other), '-': (one, other) => Number(one) - Number(other) },
  { '*': (one, other) => Number(one) * Number(other), '/': (one, other) => Number(one) / Number(other) },
]

/** A curve that holds its end value after `duration`. */
const curve =
  (ease: (progress: number) => number) =>
  (t: number, start: number, change: number, duration: number): number =>
    start + change * ease(duration > 0 ? Math.min(Math.max(t / duration, 0), 1) : 1)

function swing(progress: number): number {
  if (progress === 0 || progress === 1) return progress
  return 2 ** (-10 * progress) * Math.sin(((progress * 10 - 0.75) * 2 * Math.PI) / 3) + 1
}

const channels = (colour: string) => [1, 3, 5].map((start) => parseInt(colour.slice(start, start + 2), 16))

/** Colours are written as '#19d1ac'. */
function evaluateColor(from: string, to: string, fraction: number): string {
  const end = channels(to)
  const mixed = channels(from).map((value, index) => Math.round(value + (end[index]! - value) * fraction))
  return `rgb(${mixed.join(' ')})`
}

const FUNCTIONS = new Map<string, (...values: never[]) => Value>(
  Object.entries({
    abs: Math.abs,
    min: Math.min,
    linear: curve((progress) => progress),
    easeInQuad: curve((progress) => progress ** 2),
    easeOutQuad: curve((progress) => progress * (2 - progress)),
    easeOutElastic: curve(swing),
    evaluateColor,
  }),
)

function tokensOf(text: string): string[] {
  const tokens: string[] = []
  TOKEN.lastIndex = 0
  while (TOKEN.lastIndex < text.trimEnd().length) {
    const place = TOKEN.lastIndex
    const token = TOKEN.exec(text)?.[1]
    if (!token) throw new SyntaxError(`"${text}": unknown sign at ${place}`)
    tokens.push(token)
  }
  return tokens
}

/** Throws if the text is no expression. */
export function parseExpression(text: string): Part {
  const tokens = tokensOf(text)
  const take = (wanted: string) => tokens[0] === wanted && tokens.shift() !== undefined
  const expect = (wanted: string) => {
    if (!take(wanted)) throw new SyntaxError(`"${text}": "${wanted}" expected before "${tokens.join('')}"`)
  }

  function choice(): Part {
    const condition = operation(0)
    if (!take('?')) return condition
    const yes = choice()
    expect(':')
    const no = choice()
    return (variables) => (condition(variables) ? yes : no)(variables)
  }

  function operation(level: number): Part {
    const operators = OPERATORS[level]
    if (!operators) return single()
    let left = operation(level + 1)
    while (tokens[0] && Object.hasOwn(operators, tokens[0])) {
      const operate = operators[tokens.shift()!]!
      const [one, other] = [left, operation(level + 1)]
      left = (variables) => operate(one(variables), other(variables))
    }
    return left
  }

  function single(): Part {
    const token = tokens.shift() ?? ''
    if (token === '-') {
      const value = single()
      return (variables) => -value(variables)
    }
    if (token === '(') {
      const inner = choice()
      expect(')')
      return inner
    }
    if (token.startsWith("'")) return () => token.slice(1, -1)
    if (/^[.\d]/.test(token)) return () => Number(token)
    if (token === 'x' || token === 'y' || token === 't') return (variables) => variables[token]
    return call(token)
  }

  function call(name: string): Part {
    const run = FUNCTIONS.get(name)
    if (!run) throw new SyntaxError(`"${text}": "${name}" is unknown`)
    expect('(')
    const values = [choice()]
    while (take(',')) values.push(choice())
    expect(')')
    return (variables) => run(...(values.map((value) => value(variables)) as never[]))
  }

  const whole = choice()
  if (tokens.length) throw new SyntaxError(`"${text}": "${tokens.join('')}" is left over`)
  return whole
}
