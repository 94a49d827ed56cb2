/** The beginning of a text, or some of what follows a place: never with half of a character such as an emoji. */
export function cutText(text: string, maxLength: number, start = 0): string {
  if (start === 0 && text.length <= maxLength) return text
  return text.slice(start, start + maxLength).replace(/^[\udc00-\udfff]|[\ud800-\udbff]$/g, '')
}
