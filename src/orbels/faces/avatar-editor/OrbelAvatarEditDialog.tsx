import { useState } from 'react'
import type { CloudOrbelRecord } from '@/api/orbels/cloud-orbel-records'
import { useClient } from '@/client/ClientProvider'
import { useAction } from '@/foundation/async/use-action'
import { ModalDialog } from '@/foundation/dialogs/ModalDialog'
import { useI18n } from '@/foundation/i18n/I18nProvider'
import { ReadableError } from '@/foundation/network/failure-text'
import { Banner } from '@/foundation/widgets/Banner'
import { IconButton } from '@/foundation/widgets/IconButton'
import { IconClose } from '@/foundation/widgets/icons'
import { SegmentedControl } from '@/foundation/widgets/SegmentedControl'
import { cloudOrbelErrorText, isRefusedAvatarId } from '@/orbels/cloud-orbel-error-text'
import { OrbelAvatar } from '../avatar/OrbelAvatar'
import { formatFigureId, parseFigureId, randomFigure } from '../figure/figure-parts'
import { OrbelFigureEditor } from '../figure-editor/OrbelFigureEditor'
import { openCloudOrbelAvatarEditor } from './avatar-editor-requests'
import './avatar-editor.css'

interface OrbelAvatarEditDialogProps {
  orbel: CloudOrbelRecord
  onClose: () => void
  /** Called after a change was stored. */
  onSaved: () => Promise<unknown>
}

/** Gives an orbel another face: a figure, or a picture of the user's. */
export function OrbelAvatarEditDialog({ orbel, onClose, onSaved }: OrbelAvatarEditDialogProps) {
  const { t } = useI18n()
  const client = useClient()
  const hasPicture = Boolean(orbel.avatar?.ref) || orbel.display?.mode === 'custom'
  const [tab, setTab] = useState<'figure' | 'upload'>(hasPicture ? 'upload' : 'figure')
  const [figure, setFigure] = useState(() => parseFigureId(orbel.avatarId) ?? randomFigure())

  const change = useAction(async (store: () => Promise<unknown>) => {
    try {
      await store()
    } catch (error) {
      const text = isRefusedAvatarId(error)
        ? t('orbels.avatar_edit.cloud_figure_unsupported')
        : cloudOrbelErrorText(error, t, 'orbels.avatar_edit.failed')
      throw new ReadableError(text)
    }
    await onSaved()
    onClose()
  })

  /** A server that knows no figures may keep the earlier avatar without a word. */
  async function saveFigure(): Promise<void> {
    const avatarId = formatFigureId(figure)
    const insist = (stored: CloudOrbelRecord) => {
      if (stored.avatarId !== avatarId) throw new Error('INVALID_AVATAR_ID')
    }
    insist(await client.updateCloudOrbel(orbel.id, { avatarId }))
    if (hasPicture) insist(await client.clearCloudOrbelAvatar(orbel.id))
  }

  const choosePicture = () =>
    openCloudOrbelAvatarEditor(orbel.id, () => {
      void onSaved()
      onClose()
    })

  return (
    <ModalDialog
      kind="sheet"
      className="m-avatar-edit-dialog"
      title={t('orbels.avatar_edit.title')}
      titleEnd={
        <IconButton label={t('orbels.creator.close')} disabled={change.busy} onClick={onClose}>
          <IconClose size={20} />
        </IconButton>
      }
      busy={change.busy}
      onClose={onClose}
      actions={
        <>
          <button type="button" className="m-button" disabled={change.busy} onClick={onClose}>
            {t('orbels.creator.cancel')}
          </button>
          {tab === 'figure' && (
            <button
              type="button"
              className="m-button is-primary"
              disabled={change.busy}
              onClick={() => void change.run(saveFigure)}
            >
              {t(change.busy ? 'orbels.avatar_edit.saving' : 'orbels.avatar_edit.save')}
            </button>
          )}
        </>
      }
    >
      <div className="m-avatar-edit">
        <SegmentedControl
          label={t('orbels.avatar_edit.title')}
          options={[
            { value: 'figure', label: t('orbels.figure.mode_figure') },
            { value: 'upload', label: t('orbels.avatar_edit.tab_upload') },
          ]}
          value={tab}
          disabled={change.busy}
          onChange={setTab}
        />
        {change.error && <Banner tone="danger">{change.error}</Banner>}
        {tab === 'figure' ? (
          <>
            {hasPicture && (
              <Banner tone="warning">{t('orbels.avatar_edit.figure_replaces_picture')}</Banner>
            )}
            <OrbelFigureEditor
              figure={figure}
              onChange={setFigure}
              onShuffle={() => setFigure(randomFigure())}
            />
          </>
        ) : (
          <div className="m-avatar-picture">
            <OrbelAvatar orbel={orbel} size={96} />
            <p className="m-field-hint">{t('orbels.avatar_edit.upload_hint')}</p>
            <div className="m-avatar-picture-actions">
              <button
                type="button"
                className="m-button is-primary"
                disabled={change.busy}
                onClick={choosePicture}
              >
                {t('orbels.avatar_edit.choose')}
              </button>
              {hasPicture && (
                <button
                  type="button"
                  className="m-button"
                  disabled={change.busy}
                  onClick={() => void change.run(() => client.clearCloudOrbelAvatar(orbel.id))}
                >
                  {t('orbels.cloud.avatar.restore')}
                </button>
              )}
            </div>
          </div>
        )}
      </div>
    </ModalDialog>
  )
}
