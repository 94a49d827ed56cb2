import type { CloudOrbelRecord } from '@/api/orbels/cloud-orbel-records'
import { useClient } from '@/client/ClientProvider'
import { useAction } from '@/foundation/async/use-action'
import { useLoad } from '@/foundation/async/use-load'
import { useI18n } from '@/foundation/i18n/I18nProvider'
import { failReadably } from '../cloud-orbel-error-text'

export type OrbelDetails = ReturnType<typeof useOrbelDetails>

/** All that is known of one orbel. */
export function useOrbelDetails(orbelId: string) {
  const { t } = useI18n()
  const client = useClient()
  const { data, status, error, loading, reload, update } = useLoad(orbelId, () =>
    client.getCloudOrbelDetails(orbelId).catch(failReadably(t, 'orbels.details.load_failed')),
  )

  const action = useAction(async (act: () => Promise<unknown>) => {
    await act()
    await reload()
  })

  return {
    data,
    status,
    error: action.error ?? error,
    loading,
    busy: action.busy,
    reload() {
      action.reset()
      return reload()
    },
    /** Does something to the orbel, then loads it anew. Resolves to whether it succeeded. */
    act: action.run,
    /** Takes what a change has brought into the record shown. */
    takeRecord: (changes: Partial<CloudOrbelRecord>) =>
      update((details) => ({ ...details, orbel: { ...details.orbel, ...changes } })),
    async save(patch: Partial<CloudOrbelRecord>): Promise<void> {
      const orbel = await client
        .updateCloudOrbel(orbelId, patch)
        .catch(failReadably(t, 'orbels.details.save_failed'))
      update((details) => ({ ...details, orbel }))
      await reload()
    },
  }
}
