import { useState } from 'react'
import { DEFAULT_AVATAR_ID } from '@/api/orbels/orbel-avatar-display'
import { useClient } from '@/client/ClientProvider'
import { useAction } from '@/foundation/async/use-action'
import { useI18n } from '@/foundation/i18n/I18nProvider'
import { Banner } from '@/foundation/widgets/Banner'
import { ModalDialog } from '@/foundation/widgets/ModalDialog'
import { TextArea, TextField } from '@/foundation/widgets/TextField'
import { cloudOrbelErrorText } from '../cloud-orbel-error-text'
import { SOUL_TEMPLATES } from '../persona/soul-templates'

const NAME_LENGTH = 48

interface OrbelCreatorDialogProps {
  onClose: () => void
  /** With the id of the new orbel's home chat. */
  onCreated: (sessionId: string) => void
}

/** Makes an orbel of a name and a soul. For now without a choice of face, style and skills. */
export function OrbelCreatorDialog({ onClose, onCreated }: OrbelCreatorDialogProps) {
  const { t, locale } = useI18n()
  const client = useClient()
  const [template] = SOUL_TEMPLATES
  const [name, setName] = useState('')
  const [soul, setSoul] = useState(template?.body[locale.resolved] ?? '')
  const creation = useAction(async () => {
    if (!name.trim()) throw new Error(t('orbels.error.name'))
    if (!soul.trim()) throw new Error(t('orbels.error.soul'))
    const { session } = await client
      .createCloudOrbel({
        name: name.trim(),
        soul: soul.trim(),
        soulTemplateId: template?.id,
        avatarId: DEFAULT_AVATAR_ID,
        locale: locale.resolved,
      })
      .catch((error) => {
        throw new Error(cloudOrbelErrorText(error, t))
      })
    onCreated(session.id)
  })

  return (
    <ModalDialog
      kind="sheet"
      title={t('orbels.cloud.creator.title')}
      busy={creation.busy}
      onClose={onClose}
      actions={
        <>
          <button type="button" className="m-button" disabled={creation.busy} onClick={onClose}>
            {t('orbels.creator.cancel')}
          </button>
          <button
            type="button"
            className="m-button is-primary"
            disabled={creation.busy}
            onClick={() => void creation.run()}
          >
            {t(creation.busy ? 'orbels.creator.confirming' : 'orbels.creator.confirm')}
          </button>
        </>
      }
    >
      <div className="m-section">
        {creation.error && <Banner tone="danger">{creation.error}</Banner>}
        <TextField
          label={t('orbels.creator.name')}
          placeholder={t('orbels.creator.name_placeholder')}
          maxLength={NAME_LENGTH}
          value={name}
          onChange={({ target }) => setName(target.value)}
        />
        <TextArea
          label={t('orbels.creator.soul')}
          rows={7}
          value={soul}
          onChange={({ target }) => setSoul(target.value)}
        />
      </div>
    </ModalDialog>
  )
}
