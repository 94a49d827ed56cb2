/** What an agent asks to be allowed, as far as its question needs it: on this phone or a computer. */
export interface AskedPermission {
  /** "list", "read", "write", "delete", "network" or "exec"; anything else is told in general words. */
  operation: string
  path: string
  workspaceId?: string
  isWithinWorkspace?: boolean
  description: string
  network?: { host?: string; port?: number }
  exec?: { tool?: string; command?: string; suggestedPrefix?: string; reason?: string }
}

export const isVaultRequest = (request: AskedPermission) => request.workspaceId === 'vault'
