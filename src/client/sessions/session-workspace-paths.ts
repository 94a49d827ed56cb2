/** The chat's folder in the workspace store. */
export const sessionWorkspaceRoot = (sessionId: string) => `sessions/${sessionId}`

/** The same folder as the agent sees it. */
export const sessionWorkingDirectory = (sessionId: string) =>
  `workspace/${sessionWorkspaceRoot(sessionId)}`
