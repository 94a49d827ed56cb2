import { useRef, useState } from 'react'
import type { CloudOrbelCatalog } from '@/api/orbels/cloud-orbel-catalog'
import { useClient } from '@/client/ClientProvider'
import { useAction } from '@/foundation/async/use-action'
import { ModalDialog } from '@/foundation/dialogs/ModalDialog'
import { useI18n } from '@/foundation/i18n/I18nProvider'
import { IconButton } from '@/foundation/widgets/IconButton'
import { IconClose } from '@/foundation/widgets/icons'
import { Placeholder } from '@/foundation/widgets/Placeholder'
import { cloudOrbelErrorText, isRefusedAvatarId } from '../cloud-orbel-error-text'
import { resolveAvatarPreset } from '../faces/avatar/avatar-presets'
import { OrbelAvatarMark } from '../faces/avatar/OrbelAvatarMark'
import { LoadFailure } from '../LoadFailure'
import { CreatorFields } from './CreatorFields'
import {
  avatarIdOf,
  type CreatorForm,
  createInput,
  formFromCatalog,
  missingIn,
} from './creator-form'
import { keyboardDismissal } from './keyboard-dismissal'
import { useOrbelCatalog } from './use-orbel-catalog'
import './creator.css'

interface OrbelCreatorDialogProps {
  onClose: () => void
  /** With the id of the new orbel's home chat. */
  onCreated: (sessionId: string) => void
}

/** Makes a new orbel: first its form, then how it would greet. */
export function OrbelCreatorDialog({ onClose, onCreated }: OrbelCreatorDialogProps) {
  const { t, locale } = useI18n()
  const client = useClient()
  const language = locale.resolved
  const { catalog, failure, retry } = useOrbelCatalog()
  const [filled, setFilled] = useState<{ catalog: CloudOrbelCatalog; form: CreatorForm }>()
  const [greeting, setGreeting] = useState<string | null>(null)

  // Another language brings another catalog, and with it other proposals.
  if (catalog && filled?.catalog !== catalog) {
    setFilled({ catalog, form: formFromCatalog(catalog, language, filled?.form) })
    setGreeting(null)
  }
  const form = catalog && filled?.form
  const fields = { name: useRef<HTMLInputElement>(null), soul: useRef<HTMLTextAreaElement>(null) }
  const change = (changes: Partial<CreatorForm>) => {
    action.reset()
    setFilled((before) => before && { ...before, form: { ...before.form, ...changes } })
  }

  const action = useAction(async (step: 'preview' | 'create') => {
    if (!form) throw new Error(failure ?? t('orbels.cloud.catalog_failed'))
    const missing = missingIn(form)
    if (missing) {
      fields[missing].current?.focus()
      throw new Error(t(`orbels.error.${missing}`))
    }
    if (step === 'preview') {
      const name = form.name.trim()
      setGreeting(language === 'zh' ? `你好，我是${name}。` : `Hi, I'm ${name}.`)
      return
    }
    const input = createInput(form, catalog, greeting?.trim() ?? '', language)
    const { session } = await client.createCloudOrbel(input).catch((error) => {
      const isFigure = form.face === 'figure' && isRefusedAvatarId(error)
      throw new Error(
        isFigure ? t('orbels.avatar_edit.cloud_figure_unsupported') : cloudOrbelErrorText(error, t),
      )
    })
    onCreated(session.id)
  })

  const isPreview = greeting !== null
  const button = (label: string, onPress: () => void, isPrimary = false) => (
    <button
      type="button"
      className={`m-button ${isPrimary ? 'is-primary' : ''}`}
      disabled={action.busy || (isPrimary && !form)}
      onClick={onPress}
    >
      {label}
    </button>
  )
  const refine = () => {
    action.reset()
    setGreeting(null)
  }

  return (
    // Also hears what is tapped in the dialog, which React counts as inside.
    <div {...keyboardDismissal} hidden>
      <ModalDialog
        kind="sheet"
        className="m-orbel-creator"
        busy={action.busy}
        // A slip of the finger must not cost what was written.
        ignoreBackdrop={Boolean(form?.name)}
        onClose={onClose}
        titleStart={form && catalog && <Face form={form} catalog={catalog} />}
        title={
          <>
            <span className="m-creator-eyebrow">{t('orbels.cloud.creator.eyebrow')}</span>
            {t(isPreview ? 'orbels.creator.preview_title' : 'orbels.cloud.creator.title')}
          </>
        }
        titleEnd={
          <IconButton label={t('orbels.creator.close')} disabled={action.busy} onClick={onClose}>
            <IconClose size={20} />
          </IconButton>
        }
        actions={
          <>
            {action.error && (
              <p role="alert" className="m-creator-error">
                {action.error}
              </p>
            )}
            {isPreview
              ? button(t('orbels.creator.refine'), refine)
              : button(t('orbels.creator.cancel'), onClose)}
            {isPreview
              ? button(
                  t(action.busy ? 'orbels.creator.confirming' : 'orbels.creator.confirm'),
                  () => void action.run('create'),
                  true,
                )
              : button(t('orbels.creator.preview'), () => void action.run('preview'), true)}
          </>
        }
      >
        {!form && !failure && <Placeholder>{t('orbels.cloud.catalog_loading')}</Placeholder>}
        {!form && failure && <LoadFailure error={failure} retrying={false} onRetry={retry} />}
        {form && catalog && !isPreview && (
          <CreatorFields form={form} catalog={catalog} fields={fields} onChange={change} />
        )}
        {form && catalog && isPreview && (
          <section className="m-creator-greeting">
            <Face form={form} catalog={catalog} size={64} isHappy />
            <h3>{form.name.trim()}</h3>
            <p>{t('orbels.creator.preview_label')}</p>
            <blockquote>{greeting || t('orbels.creator.preview_empty')}</blockquote>
          </section>
        )}
      </ModalDialog>
    </div>
  )
}

interface FaceProps {
  form: CreatorForm
  catalog: CloudOrbelCatalog
  size?: number
  isHappy?: boolean
}

function Face({ form, catalog, size = 44, isHappy }: FaceProps) {
  const portrait = catalog.avatars.find(({ id }) => id === form.portraitId) ?? catalog.avatars[0]
  const isPortrait = form.face === 'portrait' && portrait
  return (
    <OrbelAvatarMark
      avatar={isPortrait ? portrait : resolveAvatarPreset(avatarIdOf(form))}
      remoteImageUrl={isPortrait ? portrait.imageUrl : null}
      size={size}
      figureState={isHappy ? 'happy' : undefined}
    />
  )
}
