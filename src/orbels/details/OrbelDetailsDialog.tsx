import { useState } from 'react'
import type { CloudOrbelRecord } from '@/api/orbels/cloud-orbel-records'
import { isCloudButlerSummary } from '@/api/orbels/cloud-orbel-records'
import { ModalDialog } from '@/foundation/dialogs/ModalDialog'
import { useI18n } from '@/foundation/i18n/I18nProvider'
import { Banner } from '@/foundation/widgets/Banner'
import { IconButton } from '@/foundation/widgets/IconButton'
import { IconClose, IconPencil, IconRefresh } from '@/foundation/widgets/icons'
import { Placeholder } from '@/foundation/widgets/Placeholder'
import { OrbelConnectorsTab } from '../connectors/OrbelConnectorsTab'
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
  const details = useOrbelDetails(orbelId)
  const { data, status, error } = details
  const [tab, setTab] = useState<(typeof TABS)[number]>('overview')
  const [refreshes, setRefreshes] = useState(0)
  const [isEditingAvatar, setIsEditingAvatar] = useState(false)
  const activity = data?.memory.activity

  return (
    <ModalDialog
      kind="sheet"
      className="m-orbel-dialog"
      ignoreBackdrop
      onClose={onClose}
      titleStart={
        data ? (
          <Face orbel={data.orbel} onEdit={() => setIsEditingAvatar(true)} />
        ) : (
          <span className="m-orbel-face is-unknown" />
        )
      }
      title={
        <>
          <span className="m-orbel-eyebrow">{t('orbels.cloud.details.eyebrow')}</span>
          {data?.orbel.name ?? t('orbels.details.title')}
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
      {/* Each tab scrolls by itself, from its top. */}
      <div
        key={tab}
        role="tabpanel"
        aria-label={t(`orbels.details.tab.${tab}`)}
        className="m-orbel-tab"
      >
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
        {data && tab === 'overview' && <OverviewTab details={data} onOpenSession={onOpenSession} />}
        {data && tab === 'memory' && <MemoryFilesTab orbelId={orbelId} files={data.memory.files} />}
        {data && tab === 'cards' && (
          <MemoryCardsPanel
            orbelId={orbelId}
            refreshes={refreshes}
            sharing={{
              peerSharingMode: data.orbel.peerSharingMode ?? 'shared',
              contributeShared: data.orbel.contributeShared ?? true,
            }}
            onSharingChange={details.takeRecord}
          />
        )}
        {data && tab === 'dreaming' && <DreamingTab details={details} loaded={data} />}
        {data && tab === 'connectors' && (
          <OrbelConnectorsTab
            orbel={data.orbel}
            refreshes={refreshes}
            onOpenSession={onOpenSession}
          />
        )}
      </div>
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
function Face({ orbel, onEdit }: { orbel: CloudOrbelRecord; onEdit: () => void }) {
  const { t } = useI18n()
  const avatar = <OrbelAvatar orbel={orbel} size={40} />
  if (isCloudButlerSummary(orbel)) return avatar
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
