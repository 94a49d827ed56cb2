import { useState } from 'react'
import { useLoad } from '@/foundation/async/use-load'
import type { TurnArtifact } from '@/foundation/records/chat-records'
import type { PackHost } from './host'

export type PackFile = Pick<TurnArtifact, 'path' | 'ref' | 'updatedAt' | 'mimeType'>

const MAX_TEXTS = 300

interface CachedText {
  loading: Promise<string>
  text?: string
}

/** Shared by all packs, the least recently added first. */
const texts = new Map<string, CachedText>()

const packFileCacheKey = ({ ref, updatedAt }: PackFile) => `${ref}@${updatedAt}`

function loadPackTextCached(host: PackHost, file: PackFile): Promise<string> {
  const key = packFileCacheKey(file)
  const known = texts.get(key)
  if (known) return known.loading

  const entry: CachedText = { loading: host.loadText(file.ref) }
  texts.set(key, entry)
  entry.loading.then(
    (text) => {
      entry.text = text
    },
    () => texts.delete(key),
  )
  const [oldest] = texts.keys()
  if (texts.size > MAX_TEXTS && oldest !== undefined) texts.delete(oldest)
  return entry.loading
}

interface PackText {
  value?: string
  loading: boolean
  error: string | null
}

/** The text of a file; nothing without one. */
export function usePackText(host: PackHost, file: PackFile | undefined): PackText {
  const key = file ? packFileCacheKey(file) : null
  const { data, error, loading } = useLoad(key, async () =>
    file ? loadPackTextCached(host, file) : '',
  )
  // What is known already shows at once, or titles would jump whenever a pack opens.
  const value = data ?? (key === null ? undefined : texts.get(key)?.text)
  return { value, error, loading: loading && value === undefined }
}

/** By ref: the revision that was shown last. An older URL may lead to an older revision. */
const shownRevisions = new Map<string, string>()

function resolvePackMediaUrl(host: PackHost, file: PackFile, isRetry: boolean): Promise<string> {
  const shown = shownRevisions.get(file.ref)
  shownRevisions.set(file.ref, file.updatedAt)
  const hasChanged = shown !== undefined && shown !== file.updatedAt
  return host.resolveMediaUrl(file.ref, { fresh: isRetry || hasChanged })
}

interface PackMediaUrl {
  value?: string
  error: string | null
  /** For a URL that turned out not to work; it is replaced once. */
  retry: () => void
}

export function usePackMediaUrl(
  host: PackHost,
  file: PackFile | undefined,
  enabled = true,
): PackMediaUrl {
  const [isRetry, setIsRetry] = useState(false)
  const key = file && enabled ? `${packFileCacheKey(file)}${isRetry ? ' again' : ''}` : null
  const { data, error } = useLoad(key, async () =>
    file ? resolvePackMediaUrl(host, file, isRetry) : '',
  )
  return { value: data, error, retry: () => setIsRetry(true) }
}
