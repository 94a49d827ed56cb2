import type { MemoryCardItem, MemorySharingSettings } from '@/api/memory/memory-cards'
import { useClient, useCloudSignedIn } from '@/client/ClientProvider'
import { useLoad } from '@/foundation/async/use-load'
import { useSavedChanges } from '@/foundation/async/use-saved-changes'
import { useI18n } from '@/foundation/i18n/I18nProvider'
import { Banner } from '@/foundation/widgets/Banner'
import { Placeholder } from '@/foundation/widgets/Placeholder'
import { Row } from '@/foundation/widgets/Row'
import { Section } from '@/foundation/widgets/Section'
import { failReadably } from '../cloud-orbel-error-text'
import { LoadFailure } from '../LoadFailure'
import { useRefresh } from '../use-refresh'
import { MemoryCardList } from './MemoryCardList'
import './memory-cards.css'

interface MemoryCardsPanelProps {
  orbelId: string
  /** How often the user has asked for the newest cards. */
  refreshes: number
  sharing: MemorySharingSettings
  /** Keeps the answer of a change, so that it still holds when the panel is shown again. */
  onSharingChange: (sharing: MemorySharingSettings) => void
}

/** What one orbel has noted about the user, and what both agreed on. */
export function MemoryCardsPanel({
  orbelId,
  refreshes,
  sharing,
  onSharingChange,
}: MemoryCardsPanelProps) {
  const { t } = useI18n()
  const client = useClient()
  const isSignedIn = useCloudSignedIn()
  const { data, status, error, loading, reload, update } = useLoad(
    isSignedIn ? orbelId : null,
    () =>
      client.listMemoryCardItems({ orbelId }).catch(failReadably(t, 'memory_cards.load_failed')),
  )
  useRefresh(refreshes, reload)
  const {
    shown,
    error: sharingError,
    change,
  } = useSavedChanges(sharing, async (changes: Partial<MemorySharingSettings>) =>
    onSharingChange(
      await client
        .setMemoryCardSharing(orbelId, changes)
        .catch(failReadably(t, 'memory_cards.save_failed')),
    ),
  )

  if (!isSignedIn) return <Placeholder>{t('memory_cards.signed_out')}</Placeholder>

  const cardsOf = (items: MemoryCardItem[], block: MemoryCardItem['block']) => (
    <Section title={t(`memory_cards.${block}_title`)}>
      <MemoryCardList
        items={items.filter((item) => item.block === block)}
        allowVisibility={block === 'peer'}
        onItemsChange={update}
      />
    </Section>
  )
  const readsOthers = shown.peerSharingMode === 'shared'

  return (
    <>
      <p className="m-memory-intro">{t('memory_cards.intro')}</p>
      {sharingError && <Banner tone="danger">{sharingError}</Banner>}
      <Section title={t('memory_cards.sharing_title')} note={t('memory_cards.sharing_hint')}>
        <Row
          title={t('memory_cards.sharing_read')}
          checked={readsOthers}
          onClick={() => void change({ peerSharingMode: readsOthers ? 'own' : 'shared' })}
        />
        <Row
          title={t('memory_cards.sharing_contribute')}
          checked={shown.contributeShared}
          onClick={() => void change({ contributeShared: !shown.contributeShared })}
        />
      </Section>
      {status === 'unknown' && <Placeholder>{t('orbels.details.loading')}</Placeholder>}
      {status === 'failed' && (
        <LoadFailure error={error} retrying={loading} onRetry={() => void reload()} />
      )}
      {data && (
        <>
          {cardsOf(data, 'peer')}
          {cardsOf(data, 'agreement')}
        </>
      )}
    </>
  )
}
