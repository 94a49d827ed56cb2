/** Markup for tools that a model wrote into its reply, each with the name it is reported by. */
const FOREIGN_MARKER_PATTERNS: readonly (readonly [label: string, pattern: RegExp])[] = [
  ['orbel-tool', /<orbel-tool>[\s\S]*?<\/orbel-tool>/],
  ['minimax:tool_call', /<minimax:tool_call>[\s\S]*?<\/minimax:tool_call>/],
  ['tool_call', /<tool_call>[\s\S]*?<\/tool_call>/],
  ['function_calls', /<function_calls>[\s\S]*?<\/function_calls>/],
  ['[TOOL_CALL]', /\[TOOL_CALL\][\s\S]*?\[\/TOOL_CALL\]/],
  ['FunctionCall', /<\|FunctionCall(?:Begin|End)\|>/],
  ['orbel-tool-result', /<orbel-tool-result\b/],
]

/** The names of the markup found; nothing for a clean reply. */
export function detectProtocolLeaks(text: string): string[] | undefined {
  const found = FOREIGN_MARKER_PATTERNS.filter(([, pattern]) => pattern.test(text))
  return found.length > 0 ? found.map(([label]) => label) : undefined
}
