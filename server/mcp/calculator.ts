const TOKEN = /\s*(\d+(?:\.\d+)?(?:e[+-]?\d+)?|[-+*/%^(),]|[a-z]\w*)/iy

const FUNCTIONS: Record<string, (...values: number[]) => number> = {
  sqrt: Math.sqrt,
  abs: Math.abs,
  round: Math.round,
  floor: Math.floor,
  ceil: Math.ceil,
  ln: Math.log,
  log: Math.log10,
  sin: Math.sin,
  cos: Math.cos,
  tan: Math.tan,
  min: Math.min,
  max: Math.max,
}
const CONSTANTS: Record<string, number> = { pi: Math.PI, e: Math.E }

function tokenize(expression: string): string[] {
  const tokens: string[] = []
  TOKEN.lastIndex = 0
  while (TOKEN.lastIndex < expression.trimEnd().length) {
    const at = TOKEN.lastIndex
    const token = TOKEN.exec(expression)?.[1]
    if (!token) throw new Error(`I can't read "${expression.slice(at).trim()}".`)
    tokens.push(token.toLowerCase())
  }
  return tokens
}

/** The value of an arithmetic expression such as `sqrt(2) * (3 + 4) ^ 2`. */
export function calculate(expression: string): number {
  const tokens = tokenize(expression)
  const take = (...wanted: string[]) =>
    wanted.includes(tokens[0] ?? '') ? tokens.shift() : undefined
  const expect = (wanted: string) => {
    if (!take(wanted)) throw new Error(`"${wanted}" is missing.`)
  }

  function sum(): number {
    let value = product()
    for (let sign = take('+', '-'); sign; sign = take('+', '-')) {
      value += sign === '+' ? product() : -product()
    }
    return value
  }
  function product(): number {
    let value = signed()
    for (let sign = take('*', '/', '%'); sign; sign = take('*', '/', '%')) {
      const other = signed()
      value = sign === '*' ? value * other : sign === '/' ? value / other : value % other
    }
    return value
  }
  function signed(): number {
    if (take('-')) return -signed()
    if (take('+')) return signed()
    return power()
  }
  function power(): number {
    const base = single()
    return take('^') ? base ** signed() : base
  }
  function single(): number {
    if (take('(')) {
      const value = sum()
      expect(')')
      return value
    }
    const token = tokens.shift()
    if (token === undefined) throw new Error('The expression ends too early.')
    if (Object.hasOwn(CONSTANTS, token)) return CONSTANTS[token] as number
    if (Object.hasOwn(FUNCTIONS, token)) return applied(token)
    const number = Number(token)
    if (Number.isNaN(number)) throw new Error(`I don't know "${token}".`)
    return number
  }
  function applied(name: string): number {
    expect('(')
    const values = [sum()]
    while (take(',')) values.push(sum())
    expect(')')
    return FUNCTIONS[name]?.(...values) ?? Number.NaN
  }

  const value = sum()
  if (tokens.length > 0) throw new Error(`"${tokens[0]}" stands in the wrong place.`)
  return value
}
