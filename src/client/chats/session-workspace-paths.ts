/** The chat's folder in the workspace store. */
export const sessionWorkspaceRoot = (sessionId: string) => `sessions/${sessionId}`

/** The same folder as the agent sees it. */
export const sessionWorkingDirectory = (sessionId: string) =>
  `workspace/${sessionWorkspaceRoot(sessionId)}`

/**
 * Where a file of the chat lies in the workspace store. Agents name one and the same file in
 * several ways, from "a.md" to "/workspace/sessions/{id}/a.md"; no name leads out of the folder.
 */
export function resolveSessionWorkspacePath(sessionId: string, path: string): string {
  const root = sessionWorkspaceRoot(sessionId)
  const inStore = path.replace(/^\/+/, '').replace(/^workspace(\/|$)/, '')
  const segments = sessionWorkspaceDisplayPath(sessionId, inStore).split('/')
  return [root, ...segments.filter((segment) => !['', '.', '..'].includes(segment))].join('/')
}

/** The path as people read it: relative to the chat's folder. */
export function sessionWorkspaceDisplayPath(sessionId: string, path: string): string {
  const root = sessionWorkspaceRoot(sessionId)
  if (path === root) return ''
  return path.startsWith(`${root}/`) ? path.slice(root.length + 1) : path
}
