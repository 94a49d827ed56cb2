/** Each letter could become a long passage. */
const MAX_LETTERS = 2_000_000

/**
 * The text with something else in place of a passage, which must stand in it only once, unless all such
 * passages are meant. Without a passage, the text gets another line at its end.
 */
export function replacePassage(
  text: string,
  passage: string,
  replacement: string,
  all = false,
): string {
  // Whoever names it doesn't see that its lines end as on Windows.
  const isFromWindows = text.includes('\r\n') && !/(?<!\r)\n/.test(text)
  const asInText = (words: string) =>
    isFromWindows || !text.includes(passage) ? words.replace(/\r?\n/g, '\r\n') : words
  if (!passage) return text.replace(/(?<=[^\n])$/, asInText('\n')) + asInText(replacement)
  const around = text.split(asInText(passage))
  if (around.length !== 2 && !(all && around.length > 2)) {
    throw new Error(`The passage stands there ${around.length - 1} times, not once.`)
  }
  if (around.length * replacement.length > MAX_LETTERS)
    throw new Error('The text would be too long.')
  return around.join(asInText(replacement))
}
