import { type ChangeEvent, useEffect, useRef, useState } from 'react'
import { avatarErrorMessageKey } from '@/api/media/avatar-state'
import { useClient } from '@/client/ClientProvider'
import { useAction } from '@/foundation/async/use-action'
import { ModalDialog } from '@/foundation/dialogs/ModalDialog'
import { useI18n } from '@/foundation/i18n/I18nProvider'
import { ReadableError } from '@/foundation/network/failure-text'
import { Banner } from '@/foundation/widgets/Banner'
import { IconImage } from '@/foundation/widgets/icons'
import { failReadably } from '@/orbels/cloud-orbel-error-text'
import { type AvatarEditorTarget, onAvatarEditorRequest } from './avatar-editor-requests'
import { CropStage } from './CropStage'
import { cropAvatarToJpeg } from './crop-avatar'
import { WHOLE_PICTURE } from './crop-geometry'
import { useChosenPicture } from './use-chosen-picture'
import './avatar-editor.css'

const PICTURE_TYPES = 'image/jpeg,image/png,image/webp,image/*'

/** Cuts a picture of the phone to an avatar, for whoever asks. One of it stands above all screens. */
export function AvatarEditorDialog() {
  const [target, setTarget] = useState<AvatarEditorTarget | null>(null)
  useEffect(() => onAvatarEditorRequest(setTarget), [])
  return target && <PictureDialog target={target} onClose={() => setTarget(null)} />
}

interface PictureDialogProps {
  target: AvatarEditorTarget
  onClose: () => void
}

function PictureDialog({ target, onClose }: PictureDialogProps) {
  const { t } = useI18n()
  const client = useClient()
  const picker = useRef<HTMLInputElement>(null)
  const { picture, choose } = useChosenPicture()
  const [isNoPicture, setIsNoPicture] = useState(false)
  const [crop, setCrop] = useState(WHOLE_PICTURE)

  const upload = useAction(async (chosen: HTMLImageElement) => {
    const jpeg = await cropAvatarToJpeg(chosen, crop)
    const file = {
      bytes: new Uint8Array(await jpeg.arrayBuffer()),
      fileName: 'avatar.jpg',
      mimeType: 'image/jpeg',
    }
    if (target.kind === 'user') {
      const result = await client.uploadAvatar(file)
      if ('error' in result) throw new ReadableError(t(avatarErrorMessageKey(result.code)))
    } else {
      await client
        .uploadCloudOrbelAvatar({ orbelId: target.orbelId, ...file })
        .catch(failReadably(t, 'avatar.error.failed'))
      target.onDone()
    }
    onClose()
  })

  const openPicker = () => picker.current?.click()
  const takeFile = async ({ target: input }: ChangeEvent<HTMLInputElement>) => {
    const file = input.files?.[0]
    // So that the same file can be chosen again.
    input.value = ''
    if (!file) return
    upload.reset()
    const isPicture = await choose(file)
    setIsNoPicture(!isPicture)
    if (isPicture) setCrop(WHOLE_PICTURE)
  }

  const error = isNoPicture ? t('avatar.error.invalid_type') : upload.error
  return (
    <ModalDialog
      level="crop"
      title={t(target.kind === 'user' ? 'avatar.crop_title' : 'orbels.cloud.avatar.crop_title')}
      busy={upload.busy}
      onClose={onClose}
      actions={
        <>
          <button type="button" className="m-button" disabled={upload.busy} onClick={onClose}>
            {t('avatar.cancel')}
          </button>
          <button
            type="button"
            className="m-button is-primary"
            disabled={upload.busy}
            onClick={() => (picture ? void upload.run(picture) : openPicker())}
          >
            {t(upload.busy ? 'avatar.uploading' : 'avatar.submit')}
          </button>
        </>
      }
    >
      <div className="m-crop">
        <input ref={picker} type="file" accept={PICTURE_TYPES} hidden onChange={takeFile} />
        {error && <Banner tone="danger">{error}</Banner>}
        {picture ? (
          <>
            <p>{t('avatar.crop_hint')}</p>
            <CropStage picture={picture} crop={crop} onChange={setCrop} />
            <button
              type="button"
              className="m-button is-quiet is-small"
              disabled={upload.busy}
              onClick={openPicker}
            >
              {t('avatar.choose')}
            </button>
          </>
        ) : (
          <button type="button" className="m-crop-choose" onClick={openPicker}>
            <IconImage size={32} />
            {t('avatar.choose')}
          </button>
        )}
      </div>
    </ModalDialog>
  )
}
