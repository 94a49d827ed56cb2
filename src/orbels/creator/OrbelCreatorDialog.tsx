/*
 * Shows one draft in two steps, a form and a preview with the greeting, and sends it off from the
 * second. The draft, the running request and its error live in the store of newOrbel, which
 * outlasts the dialog; only the current step and the field found empty are local. The catalog hook
 * puts the draft into the store, edits are written back there, and the primary button first checks
 * the draft and then summons it. Until a draft exists, the body shows a placeholder or the load
 * failure.
 */
import { useRef, useState } from 'react'
import { useClient } from '@/client/ClientProvider'
import type { OrbelDraft } from '@/client/orbels/new-orbel'
import { ModalDialog } from '@/foundation/dialogs/ModalDialog'
import { useI18n } from '@/foundation/i18n/I18nProvider'
import { useStore } from '@/foundation/state/store'
import { IconButton } from '@/foundation/widgets/IconButton'
import { IconClose } from '@/foundation/widgets/icons'
import { Placeholder } from '@/foundation/widgets/Placeholder'
import { resolveAvatarPreset } from '../faces/avatar/avatar-presets'
import { OrbelAvatarMark } from '../faces/avatar/OrbelAvatarMark'
import { LoadFailure } from '../LoadFailure'
import { CreatorFields } from './CreatorFields'
import { avatarIdOf, createInput, creationErrorText, greetingOf, missingIn } from './creator-form'
import { keyboardDismissal } from './keyboard-dismissal'
import { useOrbelCatalog } from './use-orbel-catalog'
import './creator.css'

interface OrbelCreatorDialogProps {
  /** It has been left; the new orbel stays as it is. */
  onClose: () => void
}

/** Makes a new orbel: first its form, then how it would greet. */
export function OrbelCreatorDialog({ onClose }: OrbelCreatorDialogProps) {
  const { t, locale } = useI18n()
  const { newOrbel } = useClient()
  const language = locale.resolved
  // This hook returns only the failure and the retry. What it loads arrives through the store as
  // the draft, which is null until the first catalog is in.
  const { failure, retry } = useOrbelCatalog()
  const { draft, isSummoned, error } = useStore(newOrbel.store, (state) => state)
  // Whoever comes back to ask what has become of it is past the form.
  const [isPreview, setIsPreview] = useState(isSummoned || error !== null)
  const [missing, setMissing] = useState<'name' | 'soul' | null>(null)
  // The keys are the very values missingIn returns, so its answer picks the field to focus.
  const fields = { name: useRef<HTMLInputElement>(null), soul: useRef<HTMLTextAreaElement>(null) }

  // Any edit takes back both complaints, the one about an empty field and the one from the server,
  // since either may no longer hold. Without a draft the store keeps its null instead of getting a
  // partial one.
  const change = (changes: Partial<OrbelDraft>) => {
    setMissing(null)
    newOrbel.store.set(({ draft }) => ({ draft: draft && { ...draft, ...changes }, error: null }))
  }
  // A draft with a gap stays on the form, where its first empty field gets the focus. With both
  // name and soul blank that is the name; the soul's turn comes at the next press.
  const preview = (written: OrbelDraft) => {
    const empty = missingIn(written)
    setMissing(empty)
    if (empty) fields[empty].current?.focus()
    else setIsPreview(true)
  }
  // The error belongs to the attempt just made, so it must not follow the user back to the form.
  // The draft stays.
  const refine = () => {
    newOrbel.store.set({ error: null })
    setIsPreview(false)
  }
  // Unlike closing, which keeps the draft for the next visit, this discards it before leaving.
  const cancel = () => {
    newOrbel.discard()
    onClose()
  }

  // A gap in the form goes before a server error. With neither, this is null or false and no alert
  // is rendered.
  const complaint = missing
    ? t(`orbels.error.${missing}`)
    : error !== null && creationErrorText(error, draft, t)
  // While a summons runs both buttons are disabled, so the draft can't be sent twice or discarded
  // under the request. The primary one also needs a draft; the other works without it, so Cancel
  // is there while the catalog loads.
  const button = (label: string, onPress: () => void, isPrimary = false) => (
    <button
      type="button"
      className={`m-button ${isPrimary ? 'is-primary' : ''}`}
      disabled={isSummoned || (isPrimary && !draft)}
      onClick={onPress}
    >
      {label}
    </button>
  )

  // React events follow the component tree, not the DOM tree, which is how a hidden wrapper can
  // hear a dialog drawn elsewhere in the page.
  return (
    // Also hears what is tapped in the dialog, which React counts as inside.
    <div {...keyboardDismissal} hidden>
      <ModalDialog
        kind="sheet"
        className="m-orbel-creator"
        onClose={onClose}
        titleStart={draft && <Face draft={draft} />}
        title={
          <>
            <span className="m-creator-eyebrow">{t('orbels.cloud.creator.eyebrow')}</span>
            {t(isPreview ? 'orbels.creator.preview_title' : 'orbels.cloud.creator.title')}
          </>
        }
        titleEnd={
          <IconButton label={t('orbels.creator.close')} onClick={onClose}>
            <IconClose size={20} />
          </IconButton>
        }
        actions={
          <>
            {complaint && (
              <p role="alert" className="m-creator-error">
                {complaint}
              </p>
            )}
            {isPreview ? (
              <>
                {button(t('orbels.creator.refine'), refine)}
                {button(
                  t(isSummoned ? 'orbels.creator.confirming' : 'orbels.creator.confirm'),
                  () => draft && void newOrbel.summon(createInput(draft, language)),
                  true,
                )}
              </>
            ) : (
              <>
                {button(t('orbels.creator.cancel'), cancel)}
                {button(t('orbels.creator.preview'), () => draft && preview(draft), true)}
              </>
            )}
          </>
        }
      >
        {!draft && !failure && <Placeholder>{t('orbels.cloud.catalog_loading')}</Placeholder>}
        {!draft && failure && <LoadFailure error={failure} retrying={false} onRetry={retry} />}
        {draft && !isPreview && <CreatorFields draft={draft} fields={fields} onChange={change} />}
        {draft && isPreview && (
          <section className="m-creator-greeting">
            <Face draft={draft} size={64} isHappy />
            <h3>{draft.name.trim()}</h3>
            <p>{t('orbels.creator.preview_label')}</p>
            <blockquote>{greetingOf(draft, language)}</blockquote>
          </section>
        )}
      </ModalDialog>
    </div>
  )
}

interface FaceProps {
  draft: OrbelDraft
  size?: number
  isHappy?: boolean
}

/**
 * Draws the draft's current face, small in the title and larger in the greeting. A portrait id
 * that the catalog doesn't list falls back to the first avatar.
 */
function Face({ draft, size = 44, isHappy }: FaceProps) {
  const { avatars } = draft.catalog
  const portrait = avatars.find(({ id }) => id === draft.portraitId) ?? avatars[0]
  // With an empty avatar list there is no portrait to draw, so the preset for the draft's avatar
  // id is used even if the face is set to portrait.
  const isPortrait = draft.face === 'portrait' && portrait
  return (
    <OrbelAvatarMark
      avatar={isPortrait ? portrait : resolveAvatarPreset(avatarIdOf(draft))}
      remoteImageUrl={isPortrait ? portrait.imageUrl : null}
      size={size}
      figureState={isHappy ? 'happy' : undefined}
    />
  )
}
