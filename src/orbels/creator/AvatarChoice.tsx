/*
 * Lets the user switch between an editable figure and a list of portraits for a new orbel. It
 * holds no state: what is shown comes from the draft, and each action reports just the fields it
 * changes through `onChange`. The figure travels as an id in the draft, parsed for the editor and
 * formatted again on the way back.
 */
import type { OrbelDraft } from '@/client/orbels/new-orbel'
import { useI18n } from '@/foundation/i18n/I18nProvider'
import { SegmentedControl } from '@/foundation/widgets/SegmentedControl'
import { OrbelAvatarMark } from '../faces/avatar/OrbelAvatarMark'
import { formatFigureId, parseFigureId, randomFigure } from '../faces/figure/figure-parts'
import { OrbelFigureEditor } from '../faces/figure-editor/OrbelFigureEditor'

interface AvatarChoiceProps {
  draft: OrbelDraft
  /**
   * Gets a partial draft that the owner has to merge. Replacing the draft with it would lose the
   * other fields.
   */
  onChange: (changes: Partial<OrbelDraft>) => void
}

/** A figure made by the user, or one of the portraits that the server offers. */
export function AvatarChoice({ draft, onChange }: AvatarChoiceProps) {
  const { t, locale } = useI18n()
  // Any face other than 'figure' leads to the portraits.
  const isFigure = draft.face === 'figure'
  // Changing the mode sends `face` alone, so `figureId` and `portraitId` are both left as they
  // were, and switching back finds the earlier choice.
  return (
    <>
      <SegmentedControl
        label={t('orbels.creator.avatar')}
        options={[
          { value: 'figure', label: t('orbels.figure.mode_figure') },
          { value: 'portrait', label: t('orbels.figure.mode_portrait') },
        ]}
        value={draft.face}
        onChange={(face) => onChange({ face })}
      />
      <p className="m-field-hint">
        {t(isFigure ? 'orbels.creator.avatar_hint_figure' : 'orbels.creator.avatar_hint')}
      </p>
      {isFigure ? (
        <OrbelFigureEditor
          figure={parseFigureId(draft.figureId) ?? randomFigure()}
          onChange={(figure) => onChange({ figureId: formatFigureId(figure) })}
          onShuffle={() => onChange({ figureId: formatFigureId(randomFigure()) })}
        />
      ) : (
        <div
          role="radiogroup"
          aria-label={t('orbels.figure.mode_portrait')}
          className="m-creator-portraits"
        >
          {draft.catalog.avatars.map((avatar) => (
            <label key={avatar.id} title={avatar.label[locale.resolved]}>
              <input
                type="radio"
                name="portrait"
                checked={avatar.id === draft.portraitId}
                onChange={() => onChange({ portraitId: avatar.id })}
              />
              <OrbelAvatarMark
                avatar={avatar}
                size={64}
                selected={avatar.id === draft.portraitId}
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
