/** The draft with one more line. */
export function appendLine(draft: string, line: string): string {
  if (!line) return draft
  return draft.trim() ? `${draft.trimEnd()}\n${line}` : line
}
