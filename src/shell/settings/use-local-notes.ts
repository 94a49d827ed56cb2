import { useEffect } from 'react'
import { useClient } from '@/client/ClientProvider'
import { useLoad } from '@/foundation/async/use-load'

/** The notes on this device, counted and measured. `syncedAt` is the end of the last sync. */
export function useLocalNotes(syncedAt: string | undefined) {
  const client = useClient()
  // Measured anew each time, or it would contradict the number of files after a sync.
  const usage = useLoad('usage', () => client.vaultDiskUsage(true))
  const files = useLoad('files', async () => {
    const entries = await client.vaultList()
    const all = entries.filter((entry) => !entry.isDirectory)
    return { count: all.length, empty: all.filter((file) => file.size === 0).length }
  })

  const { reload: reloadUsage } = usage
  const { reload: reloadFiles } = files
  // biome-ignore lint/correctness/useExhaustiveDependencies: a finished sync may have changed both
  useEffect(() => {
    void reloadUsage()
    void reloadFiles()
  }, [syncedAt, reloadFiles, reloadUsage])

  return { usage, files }
}
