/** What a shell would not take as plain text. */
const SPECIAL = /[;&|<>()`$\n\r{}!#~]/
const ESCAPED_IN_QUOTES = /["\\$`]/
const ASSIGNMENT = /^[A-Za-z_]\w*=/
const PLAIN_WORD = /^[\w@%+=:,./-]+$/

/** The words of a command, or null where a shell might read anything else in it. */
export function tokenizeShellCommand(command: string): string[] | null {
  const text = command.trim()
  const words: string[] = []
  let word: string | null = null
  let at = 0

  while (at < text.length) {
    const char = text.charAt(at++)
    if (char === ' ' || char === '\t') {
      if (word !== null) words.push(word)
      word = null
    } else if (char === "'") {
      const end = text.indexOf("'", at)
      if (end < 0) return null
      word = (word ?? '') + text.slice(at, end)
      at = end + 1
    } else if (char === '"') {
      const run = readDoubleQuoted(text, at)
      if (!run) return null
      word = (word ?? '') + run.text
      at = run.end
    } else if (char === '\\') {
      const next = text.charAt(at++)
      if (next === '' || next === '\n') return null
      word = (word ?? '') + next
    } else if (SPECIAL.test(char)) {
      return null
    } else {
      word = (word ?? '') + char
    }
  }
  if (word !== null) words.push(word)
  const [first] = words
  return first === undefined || ASSIGNMENT.test(first) ? null : words
}

function readDoubleQuoted(command: string, start: number): { text: string; end: number } | null {
  let text = ''
  for (let at = start; at < command.length; at++) {
    const char = command.charAt(at)
    if (char === '"') return { text, end: at + 1 }
    if (char === '$' || char === '`') return null
    const next = command.charAt(at + 1)
    if (char === '\\' && ESCAPED_IN_QUOTES.test(next)) {
      text += next
      at++
    } else {
      text += char
    }
  }
  return null
}

export const quoteShellTokens = (words: string[]): string =>
  words
    .map((word) => (PLAIN_WORD.test(word) ? word : `'${word.replaceAll("'", "'\\''")}'`))
    .join(' ')
