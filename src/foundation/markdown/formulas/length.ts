/** Nobody writes a formula that long; the typesetter needs a second for it. */
const MAX_LETTERS = 20_000
/** As many commands that each write the next one twice come to more than that. */
const ROUNDS = 16

const DEFINITION =
  /\\(?:[gex]?def|let|(?:re)?newcommand|providecommand)\*?\s*(?:\{\s*)?(\\(?:[a-zA-Z]+|.))(?:\s*\})?([^{}\\]*)(?=\{)/g

const MOST_COMMANDS = 100

interface Command {
  letters: number
  /** How often each of its arguments stands in what it writes. */
  uses: number[]
}

/**
 * Whether a formula grows without measure by the commands that it defines itself. A few lines can
 * stand for millions of letters; a limit on the number of commands would break honest formulas.
 */
export function isEndlessFormula(tex: string): boolean {
  if (!/\\(?:[gex]?def|let|(?:re)?newcommand|providecommand)\b/.test(tex)) return false
  const commands = new Map<string, Command>()
  const bodies: [name: string, body: string][] = []
  for (const { 1: name = '', 2: parameters = '', 0: written, index } of tex.matchAll(DEFINITION)) {
    if (bodies.length > MOST_COMMANDS) return true
    const body = groupAt(tex, index + written.length)
    const count = Math.max(
      0,
      ...[...`${parameters}${body}`.matchAll(/#(\d)/g)].map(([, digit]) => Number(digit)),
    )
    const uses = Array.from({ length: count }, (_, n) => body.split(`#${n + 1}`).length - 1)
    commands.set(name, { letters: body.length, uses })
    bodies.push([name, body])
  }
  // One command may use another that is defined after it, or itself.
  for (let round = 0; round < ROUNDS; round++) {
    for (const [name, body] of bodies) {
      const command = commands.get(name)
      if (command) command.letters = lettersOf(body, commands)
    }
  }
  return lettersOf(tex, commands) > MAX_LETTERS
}

/** What stands between the braces that open at a place, without them. */
function groupAt(tex: string, start: number): string {
  let depth = 0
  for (let at = start; at < tex.length; at++) {
    if (tex[at] === '\\') at++
    else if (tex[at] === '{') depth++
    else if (tex[at] === '}' && --depth === 0) return tex.slice(start + 1, at)
  }
  return tex.slice(start + 1)
}

/** So many letters stand there once every command is written out; more than the limit is enough. */
function lettersOf(tex: string, commands: Map<string, Command>): number {
  let letters = 0
  const word = /\\(?:[a-zA-Z]+|[\s\S])|[^\\]/g
  for (let match = word.exec(tex); match && letters <= MAX_LETTERS; match = word.exec(tex)) {
    const command = commands.get(match[0])
    letters += command?.letters ?? 1
    for (const uses of command?.uses ?? []) {
      if (tex[word.lastIndex] !== '{') continue
      const argument = groupAt(tex, word.lastIndex)
      word.lastIndex += argument.length + 2
      letters += uses * lettersOf(argument, commands)
    }
  }
  return letters
}
