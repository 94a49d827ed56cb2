import { CONTINUE_TURN_USER_TEXT } from '../reply/reply-continuation'

const DEFAULT_MAX_TOOL_ITERATIONS = 25
const HIGHEST_LIMIT = 100

/** How many rounds of tool calls a turn may have. */
export function normalizeMaxToolIterations(
  value: unknown,
  fallback = DEFAULT_MAX_TOOL_ITERATIONS,
): number {
  const number = typeof value === 'number' ? value : Number.parseInt(String(value ?? ''), 10)
  if (!Number.isFinite(number)) return fallback
  return Math.min(HIGHEST_LIMIT, Math.max(1, Math.floor(number)))
}

export function hasToolIterationLimitHint(text: string): boolean {
  return text.includes('Maximum tool execution turns') || text.includes('工具调用轮次上限')
}

/** Ends a reply whose turn used up its rounds. */
export function buildToolIterationLimitHint(limit: number): string {
  const chinese = `已达工具调用轮次上限，可点击发送「${CONTINUE_TURN_USER_TEXT}」以接着完成。`
  return `\n\n*(⚠️ Maximum tool execution turns (${limit}) reached. ${chinese})*`
}
