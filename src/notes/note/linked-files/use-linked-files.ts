import { useCallback, useEffect, useMemo, useRef, useState } from 'react'
import { useClient } from '@/client/ClientProvider'
import { LinkedFiles } from '@/vault/files/linked-files'

const NOTHING_KNOWN = new LinkedFiles([])

/** What links and pictures can name, as the vault is now. Read once a note is open. */
export function useLinkedFiles(hasOpenNote: boolean) {
  const client = useClient()
  const [files, setFiles] = useState(NOTHING_KNOWN)
  const known = useRef({ files, isStale: true })
  const reading = useRef<Promise<void>>(undefined)

  const read = useCallback((): Promise<void> => {
    reading.current ??= (async () => {
      known.current.isStale = false
      try {
        const entries = await client.vaultList()
        const paths = entries.filter((entry) => !entry.isDirectory).map(({ path }) => path)
        if (!known.current.files.hasSamePaths(paths)) known.current.files = new LinkedFiles(paths)
        setFiles(known.current.files)
      } catch {
        known.current.isStale = true
      } finally {
        reading.current = undefined
      }
    })()
    return reading.current
  }, [client])

  /** The newest there is: a link may name a note that was made a moment ago. */
  const latest = useCallback(async (): Promise<LinkedFiles> => {
    // What is being read already may lack that note.
    await reading.current
    if (known.current.isStale || reading.current) await read()
    return known.current.files
  }, [read])

  const isWanted = useRef(hasOpenNote)
  useEffect(() => {
    isWanted.current = hasOpenNote
    if (hasOpenNote) void latest()
  }, [hasOpenNote, latest])

  useEffect(
    () =>
      client.onVaultFilesChanged(({ type, path }) => {
        if (type === 'written' && known.current.files.at(path) === path) return
        known.current.isStale = true
        if (isWanted.current) void latest()
      }),
    [client, latest],
  )

  return useMemo(() => ({ files, isKnown: files !== NOTHING_KNOWN, latest }), [files, latest])
}
