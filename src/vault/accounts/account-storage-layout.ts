/** Where the data directory and local storage keep what belongs to one profile and environment. */

/** An account's folder name, or "anonymous" for nobody signed in. */
type Profile = string | null | undefined

const MAX_ACCOUNT_ID_LENGTH = 80

/** The user's id as a folder name; null when nothing of it is left. */
export function sanitizeAccountId(id: unknown): string | null {
  if (id === null || id === undefined) return null
  const name = String(id)
    .trim()
    .replace(/[^A-Za-z0-9._-]+/g, '_')
    .replace(/^\.+/, '')
    .slice(0, MAX_ACCOUNT_ID_LENGTH)
  return name || null
}

export function accountIdOfUser(user: { id?: unknown } | null | undefined): string | null {
  return sanitizeAccountId(user?.id)
}

/** The production environment has the plain names. */
function inEnvironment(name: string, environment: string, separator: '-' | '_'): string {
  return environment === 'prod' ? name : `${name}${separator}${environment}`
}

function isAccount(profile: Profile): profile is string {
  return !!profile && profile !== 'anonymous'
}

export function vaultLeafName(environment: string): string {
  return inEnvironment('vault', environment, '-')
}

export function workspaceLeafName(environment: string): string {
  return inEnvironment('workspace', environment, '-')
}

export function profileRoot(profile: Profile): string {
  return isAccount(profile) ? `users/${profile}` : 'anonymous'
}

export function sessionsFilePath(profile: Profile): string {
  return `${profileRoot(profile)}/sessions.json`
}

export function syncMetadataFilePath(profile: Profile, environment: string): string {
  return `${profileRoot(profile)}/${syncMetadataFileName(environment)}`
}

/** Also the path of the file itself, from the time before profiles had folders. */
export function syncMetadataFileName(environment: string): string {
  return `${inEnvironment('sync-metadata', environment, '-')}.json`
}

export function begunUploadsFilePath(profile: Profile, environment: string): string {
  return `${profileRoot(profile)}/${inEnvironment('sync-uploads', environment, '-')}.json`
}

export function vaultAccountsKey(environment: string): string {
  return inEnvironment('orbel_vault_accounts', environment, '_')
}

/** Without an account: the settings of earlier builds, which knew only one account. */
export function vaultSettingsKey(environment: string, account: string | null): string {
  const key = inEnvironment('orbel_vault_settings', environment, '_')
  return account ? `${key}_${account}` : key
}

/** Where earlier builds kept the sync metadata. */
export function legacySyncMetadataKey(profile: Profile, environment: string): string {
  const key = inEnvironment('orbel_sync_metadata', environment, '_')
  return isAccount(profile) ? `${key}_${profile}` : key
}

/** Where earlier builds kept the chats. */
export function legacySessionsKey(profile: Profile): string {
  return `orbel_sessions__${isAccount(profile) ? profile : 'anonymous'}`
}
