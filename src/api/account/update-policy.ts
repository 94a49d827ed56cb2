import {
  asBoolean,
  asPlainObject,
  asText,
  type JsonObject,
  nonEmptyTrimmed,
  oneOf,
} from '@/foundation/values/json-values'
import { joinServerUrl } from '../http/server-url'

/** Which versions of the app may still be used, with the server's words to the user about it. */
export interface VersionPolicy {
  level: 'recommended' | 'blocked'
  minVersion: string
  title: string
  message: string
  currentVersion?: string
}

export function normalizeVersionPolicy(value: unknown): VersionPolicy | null {
  const policy = asPlainObject(value) ?? {}
  const level = oneOf(policy.level, ['recommended', 'blocked'])
  const minVersion = nonEmptyTrimmed(policy.minVersion)
  const title = nonEmptyTrimmed(policy.title)
  const message = nonEmptyTrimmed(policy.message)
  if (!level || !minVersion || !title || !message) return null
  return { level, minVersion, title, message, currentVersion: asText(policy.currentVersion) }
}

/** Whether a refused sign-in was refused because this version is too old. */
export function isClientVersionBlocked(answer: unknown): boolean {
  const refusal = asPlainObject(answer)
  return (
    refusal?.code === 'CLIENT_VERSION_BLOCKED' &&
    asPlainObject(refusal.versionPolicy)?.level === 'blocked'
  )
}

interface UpdateCheckQuery {
  platform: string
  version: string
  client?: string
  deviceId?: string
  arch?: string
}

export function buildUpdateCheckUrl(serverUrl: string, query: UpdateCheckQuery): string {
  const { platform, version, client, deviceId, arch } = query
  const members = Object.entries({ platform, version, client, deviceId, arch })
  const given = members.filter((member): member is [string, string] => Boolean(member[1]))
  return joinServerUrl(serverUrl, `/api/client/updates/check?${new URLSearchParams(given)}`)
}

export interface UpdateInfo {
  version: string
  level: 'available' | 'recommended' | 'mandatory'
  title: string
  releaseNotes?: string
  downloadUrl?: string
  zipUrl?: string
  feedUrl?: string
  autoDownload?: boolean
  autoRestart?: 'never' | 'idle'
  artifacts?: { dmg?: string; zip?: string; deb?: string; appImage?: string }
}

export function normalizeUpdateCheck(answer: unknown): { update: UpdateInfo | null } {
  const update = asPlainObject(asPlainObject(answer)?.update)
  const version = nonEmptyTrimmed(update?.version)?.replace(/^v/i, '')
  if (!update || !version) return { update: null }
  return {
    update: {
      version,
      level: oneOf(update.level, ['available', 'recommended', 'mandatory']) ?? 'available',
      title: nonEmptyTrimmed(update.title) ?? `Update to v${version}`,
      releaseNotes: readReleaseNotes(update.releaseNotes),
      downloadUrl: nonEmptyTrimmed(update.downloadUrl),
      zipUrl: nonEmptyTrimmed(update.zipUrl),
      feedUrl: nonEmptyTrimmed(update.feedUrl),
      autoDownload: asBoolean(update.autoDownload),
      autoRestart: oneOf(update.autoRestart, ['never', 'idle']),
      artifacts: readArtifacts(asPlainObject(update.artifacts)),
    },
  }
}

/** One text, or a list of texts and of records with a `note`. */
function readReleaseNotes(notes: unknown): string | undefined {
  if (!Array.isArray(notes)) return nonEmptyTrimmed(notes)
  const lines = notes.map((entry) => nonEmptyTrimmed(asPlainObject(entry)?.note ?? entry))
  return lines.filter(Boolean).join('\n') || undefined
}

function readArtifacts(artifacts: JsonObject | undefined): UpdateInfo['artifacts'] {
  if (!artifacts) return undefined
  return {
    dmg: asText(artifacts.dmg),
    zip: asText(artifacts.zip),
    deb: asText(artifacts.deb),
    appImage: asText(artifacts.appImage) ?? asText(artifacts.appimage),
  }
}
