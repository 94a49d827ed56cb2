/** What the apps call a chat that has no title yet, in whatever language its user reads. */
const DEFAULT_TITLES = ['', 'New CLI session', '新会话', 'New Chat', 'New chat']

/** Nothing while the chat has no title of its own: each screen then has words for it. */
export function ownTitle(title: string | null | undefined): string | undefined {
  const text = title?.trim() ?? ''
  return DEFAULT_TITLES.includes(text) ? undefined : text
}
