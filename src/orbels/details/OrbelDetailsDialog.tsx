import { Activity, useState } from 'react'
import type { CloudOrbelDetails } from '@/api/orbels/cloud-orbel-mind'
import { type CloudOrbelRecord, isCloudButlerSummary } from '@/api/orbels/cloud-orbel-records'
import { useClient } from '@/client/ClientProvider'
import { useWhileShown } from '@/foundation/async/use-while-shown'
import { ModalDialog } from '@/foundation/dialogs/ModalDialog'
import { useI18n } from '@/foundation/i18n/I18nProvider'
import { useStore } from '@/foundation/state/store'
import { Banner } from '@/foundation/widgets/Banner'
import { IconButton } from '@/foundation/widgets/IconButton'
import { IconClose, IconPencil, IconRefresh } from '@/foundation/widgets/icons'
import { lateScreen } from '@/foundation/widgets/late-screen'
import { Placeholder } from '@/foundation/widgets/Placeholder'
import { OrbelAvatar } from '../faces/avatar/OrbelAvatar'
import { OrbelAvatarEditDialog } from '../faces/avatar-editor/OrbelAvatarEditDialog'
import { LoadFailure } from '../LoadFailure'
import { MemoryCardsPanel } from '../memory-cards/MemoryCardsPanel'
import { DreamingTab } from './DreamingTab'
import { MemoryFilesTab } from './MemoryFilesTab'
import { OverviewTab } from './OverviewTab'
import { TabStrip } from './TabStrip'
import { useOrbelDetails } from './use-orbel-details'
import './details.css'

/** Most users never open it, and it is as long as all others. */
const OrbelConnectorsTab = lateScreen(() =>
  import('../connectors/OrbelConnectorsTab').then((module) => module.OrbelConnectorsTab),
)

const TABS = ['overview', 'memory', 'cards', 'dreaming', 'connectors'] as const

interface OrbelDetailsDialogProps {
  orbelId: string
  onClose: () => void
  /** Shows a chat of the orbel, by its id on this device. */
  onOpenSession: (sessionId: string) => void
}

/** Who an orbel is, what it remembers, when it dreams and where else it can be reached. */
export function OrbelDetailsDialog({ orbelId, onClose, onOpenSession }: OrbelDetailsDialogProps) {
  const { t } = useI18n()
  const client = useClient()
  const openSession = useWhileShown(onOpenSession)
  const details = useOrbelDetails(orbelId)
  const { data, status, error } = details
  const [tab, setTab] = useState<(typeof TABS)[number]>('overview')
  const [refreshes, setRefreshes] = useState(0)
  const [isEditingAvatar, setIsEditingAvatar] = useState(false)
  const activity = data?.memory.activity
  // The lists know its name and face already.
  const listed = useStore(client.orbelRoster, ({ orbels, butler }) =>
    [...orbels, butler?.orbel].find((known) => known?.id === orbelId),
  )
  const orbel = data?.orbel ?? listed

  const panelOf = (id: (typeof TABS)[number], loaded: CloudOrbelDetails) => {
    switch (id) {
      case 'overview':
        return <OverviewTab details={loaded} onOpenSession={openSession} />
      case 'memory':
        return <MemoryFilesTab orbelId={orbelId} files={loaded.memory.files} />
      case 'cards':
        return (
          <MemoryCardsPanel
            orbelId={orbelId}
            refreshes={refreshes}
            sharing={{
              peerSharingMode: loaded.orbel.peerSharingMode ?? 'shared',
              contributeShared: loaded.orbel.contributeShared ?? true,
            }}
            onSharingChange={details.takeRecord}
          />
        )
      case 'dreaming':
        return <DreamingTab details={details} loaded={loaded} />
      case 'connectors':
        return (
          <OrbelConnectorsTab
            orbel={loaded.orbel}
            refreshes={refreshes}
            onOpenSession={openSession}
          />
        )
    }
  }

  return (
    <ModalDialog
      kind="sheet"
      className="m-orbel-dialog"
      ignoreBackdrop
      onClose={onClose}
      titleStart={
        orbel ? (
          <Face orbel={orbel} onEdit={data && (() => setIsEditingAvatar(true))} />
        ) : (
          <span className="m-orbel-face is-unknown" />
        )
      }
      title={
        <>
          <span className="m-orbel-eyebrow">{t('orbels.cloud.details.eyebrow')}</span>
          {orbel?.name ?? t('orbels.details.title')}
        </>
      }
      titleEnd={
        <>
          <IconButton
            label={t('orbels.details.refresh')}
            disabled={details.loading || details.busy}
            onClick={() => {
              setRefreshes(refreshes + 1)
              void details.reload()
            }}
          >
            <IconRefresh size={20} />
          </IconButton>
          <IconButton label={t('orbels.details.close')} onClick={onClose}>
            <IconClose size={20} />
          </IconButton>
        </>
      }
    >
      <TabStrip
        tabs={TABS.map((id) => ({ id, label: t(`orbels.details.tab.${id}`) }))}
        tab={tab}
        onChange={setTab}
      />
      {/* A tab that was left keeps what is being saved, typed or scanned in it. */}
      {TABS.map((id) => (
        <Activity key={id} mode={id === tab ? 'visible' : 'hidden'}>
          <div role="tabpanel" aria-label={t(`orbels.details.tab.${id}`)} className="m-orbel-tab">
            {id === tab && (
              <>
                {activity && <Banner>{t(`orbels.details.merging_${activity}`)}</Banner>}
                {data && error && <Banner tone="danger">{error}</Banner>}
                {status === 'unknown' && <Placeholder>{t('orbels.details.loading')}</Placeholder>}
                {status === 'failed' && (
                  <LoadFailure
                    error={error ?? ''}
                    retrying={details.loading}
                    onRetry={() => void details.reload()}
                  />
                )}
              </>
            )}
            {data && panelOf(id, data)}
          </div>
        </Activity>
      ))}
      {data && isEditingAvatar && (
        <OrbelAvatarEditDialog
          orbel={data.orbel}
          onClose={() => setIsEditingAvatar(false)}
          onSaved={details.reload}
        />
      )}
    </ModalDialog>
  )
}

/** The butler keeps the face that the service gave it. */
function Face({ orbel, onEdit }: { orbel: CloudOrbelRecord; onEdit?: () => void }) {
  const { t } = useI18n()
  const avatar = <OrbelAvatar orbel={orbel} size={40} />
  if (isCloudButlerSummary(orbel) || !onEdit) return <span className="m-orbel-face">{avatar}</span>
  return (
    <button
      type="button"
      className="m-orbel-face"
      aria-label={t('orbels.avatar_edit.title')}
      onClick={onEdit}
    >
      {avatar}
      <IconPencil size={11} />
    </button>
  )
}
