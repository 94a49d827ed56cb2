import type { CatalogAvatar } from '@/api/orbels/cloud-orbel-catalog'
import { useI18n } from '@/foundation/i18n/I18nProvider'
import { SegmentedControl } from '@/foundation/widgets/SegmentedControl'
import { OrbelAvatarMark } from '../faces/avatar/OrbelAvatarMark'
import { randomFigure } from '../faces/figure/figure-parts'
import { OrbelFigureEditor } from '../faces/figure-editor/OrbelFigureEditor'
import type { CreatorForm } from './creator-form'

interface AvatarChoiceProps {
  form: CreatorForm
  avatars: CatalogAvatar[]
  onChange: (changes: Partial<CreatorForm>) => void
}

/** A figure made by the user, or one of the portraits that the server offers. */
export function AvatarChoice({ form, avatars, onChange }: AvatarChoiceProps) {
  const { t, locale } = useI18n()
  const isFigure = form.face === 'figure'
  return (
    <>
      <SegmentedControl
        label={t('orbels.creator.avatar')}
        options={[
          { value: 'figure', label: t('orbels.figure.mode_figure') },
          { value: 'portrait', label: t('orbels.figure.mode_portrait') },
        ]}
        value={form.face}
        onChange={(face) => onChange({ face })}
      />
      <p className="m-field-hint">
        {t(isFigure ? 'orbels.creator.avatar_hint_figure' : 'orbels.creator.avatar_hint')}
      </p>
      {isFigure ? (
        <OrbelFigureEditor
          figure={form.figure}
          onChange={(figure) => onChange({ figure })}
          onShuffle={() => onChange({ figure: randomFigure() })}
        />
      ) : (
        <div
          role="radiogroup"
          aria-label={t('orbels.figure.mode_portrait')}
          className="m-creator-portraits"
        >
          {avatars.map((avatar) => (
            <label key={avatar.id} title={avatar.label[locale.resolved]}>
              <input
                type="radio"
                name="portrait"
                checked={avatar.id === form.portraitId}
                onChange={() => onChange({ portraitId: avatar.id })}
              />
              <OrbelAvatarMark
                avatar={avatar}
                size={64}
                selected={avatar.id === form.portraitId}
                remoteImageUrl={avatar.imageUrl}
              />
              {avatar.label[locale.resolved]}
            </label>
          ))}
        </div>
      )}
    </>
  )
}
