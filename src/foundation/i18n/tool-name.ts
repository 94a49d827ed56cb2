/** How an agent's tool is named where its run has no summary. */
export function describeToolName(toolName: string): { formatted: string } {
  return { formatted: toolName }
}
