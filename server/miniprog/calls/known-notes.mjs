// The server runs this for jobs, and hands it as text to every page.

/** Tells texts apart in a few letters. Nobody is kept out by it. */
export function markOf(text) {
  let [one, other] = [text.length, 0]
  for (let index = 0; index < text.length; index++) {
    const letter = text.charCodeAt(index)
    one = Math.imul(one ^ letter, 0x01000193)
    other = Math.imul(other + letter, 0x85ebca77) ^ (other >>> 15)
  }
  return `${(one >>> 0).toString(36)}.${(other >>> 0).toString(36)}`
}

/** Of texts that may not have arrived. */
const KEPT_MARKS = 50

/**
 * The same way to call, by which `vault.write` also tells what the program knows of the note: the server
 * keeps a copy of any other text that it writes over.
 */
export function knowingNotes(call) {
  // Of each path: the text that stood there for sure, and those sent since, which may not have arrived.
  // None for sure: then what the program wrote there last, whoever of its pages and jobs that was.
  const known = new Map()
  const marksOf = (path) => known.get(path) ?? [null]

  return async (method, params, ...more) => {
    const { path, text } = params ?? {}
    if (method === 'vault.read') {
      const found = await call(method, params, ...more)
      known.set(path, [markOf(found ?? ''), ...marksOf(path).slice(1)])
      return found
    }
    if (method !== 'vault.write' || typeof text !== 'string') return call(method, params, ...more)
    const marks = marksOf(path)
    const mark = markOf(text)
    known.set(path, [...marks, mark].slice(-KEPT_MARKS))
    const value = await call(method, { ...params, known: marks }, ...more)
    known.set(path, marksOf(path).slice(marksOf(path).lastIndexOf(mark)))
    return value
  }
}
