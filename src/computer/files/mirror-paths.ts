/** Where the files of the user's computers are kept on the phone, below the workspaces. */

const ROOT = 'remote-harness'

export const MIRROR_MANIFEST_FILE = '.mirror-manifest.json'

/** An id that a harness gave, as the name of a folder: it must not lead into another one. */
function folderName(id: string): string {
  const name = id.replace(/[^\w.-]+/g, '_')
  return /^\.{0,2}$/.test(name) ? '_' : name
}

export const harnessMirrorRoot = (computerId: string, sessionId: string): string =>
  `${ROOT}/${folderName(computerId)}/${folderName(sessionId)}`

export const harnessMirrorFilePath = (computerId: string, sessionId: string, localPath: string) =>
  `${harnessMirrorRoot(computerId, sessionId)}/${localPath.replace(/^\/+/, '')}`

/** A path of the computer relative to the session's folder; null for one that leads out of it. */
export function normalizeArtifactPath(path: string): string | null {
  const slashed = path.replaceAll('\\', '/').trim()
  const folder = '/workspace/'
  const inside = slashed.toLowerCase().lastIndexOf(folder)
  const relative = (inside < 0 ? slashed : slashed.slice(inside + folder.length)).replace(
    /^\/+/,
    '',
  )
  const leadsElsewhere = relative.split('/').some((part) => part === '.' || part === '..')
  return !relative || leadsElsewhere ? null : relative
}

/** The last part of a media ref, where it can name a file. */
export function sentImageKey(ref: string): string | null {
  const key = ref.trim().split('/').filter(Boolean).at(-1) ?? ''
  return /^[\w.-]+$/.test(key) ? key : null
}

export const sentImagePath = (key: string): string => `${ROOT}/sent-images/${key}.txt`
