/*
 * Lays out the form for a new orbel over a draft that the caller owns. Each field shows a value of
 * the draft and reports its change as a partial draft; no part keeps a copy. The choices on offer,
 * such as templates, style dimensions and skills, come from the catalog inside the draft, with
 * labels picked by the resolved language.
 */
import { type ReactNode, type RefObject, useId } from 'react'
import type { StyleDimension } from '@/api/orbels/cloud-orbel-catalog'
import type { StyleTrait } from '@/api/orbels/cloud-orbel-records'
import type { OrbelDraft } from '@/client/orbels/new-orbel'
import { useI18n } from '@/foundation/i18n/I18nProvider'
import { keyboardFocusProps } from '@/foundation/layout/keyboard-focus'
import { TextField } from '@/foundation/widgets/TextField'
import { AvatarChoice } from './AvatarChoice'
import { toggled, withTrait } from './creator-form'

/**
 * Enforced by the input while typing; a longer name already in the draft is not cut by it.
 */
const NAME_LENGTH = 48

interface CreatorPartProps {
  draft: OrbelDraft
  onChange: (changes: Partial<OrbelDraft>) => void
}

interface CreatorFieldsProps extends CreatorPartProps {
  /** What must be filled in. */
  fields: {
    /**
     * Both refs belong to the caller, who can reach the elements through them, for example to
     * focus one left empty.
     */
    name: RefObject<HTMLInputElement | null>
    soul: RefObject<HTMLTextAreaElement | null>
  }
}

/** Name, face, soul, style and abilities of a new orbel. */
export function CreatorFields({ draft, fields, onChange }: CreatorFieldsProps) {
  const { t, locale } = useI18n()
  const language = locale.resolved
  const { catalog } = draft
  // Used twice, as the hint above the text and as the placeholder in it.
  const soulHint = catalog.soulHint[language]

  // Pressing a template sends its id and its text together, so it replaces whatever soul was
  // written. Typing afterwards sends `soul` alone: the template stays marked as pressed though the
  // text now differs.
  return (
    <div className="m-creator">
      <div className="m-creator-main">
        <TextField
          ref={fields.name}
          label={t('orbels.creator.name')}
          placeholder={t('orbels.creator.name_placeholder')}
          maxLength={NAME_LENGTH}
          // On a phone the keyboard would cover the form before it is seen.
          autoFocus={!window.matchMedia('(pointer: coarse)').matches}
          value={draft.name}
          onChange={({ target }) => onChange({ name: target.value })}
          {...keyboardFocusProps()}
        />
        <Part title={t('orbels.creator.avatar')}>
          <AvatarChoice draft={draft} onChange={onChange} />
        </Part>
        <Part title={t('orbels.creator.soul')} hint={soulHint}>
          <div className="m-creator-chips">
            {catalog.soulTemplates.map(({ id, label, body }) => (
              <button
                key={id}
                type="button"
                className="m-creator-chip"
                aria-pressed={id === draft.templateId}
                onClick={() => onChange({ templateId: id, soul: body[language] })}
              >
                {label[language]}
              </button>
            ))}
          </div>
          <textarea
            ref={fields.soul}
            className="m-input"
            rows={7}
            aria-label={t('orbels.creator.soul')}
            placeholder={soulHint}
            value={draft.soul}
            onChange={({ target }) => onChange({ soul: target.value })}
            {...keyboardFocusProps()}
          />
        </Part>
        <Part title={t('orbels.creator.style')} hint={t('orbels.creator.style_hint')}>
          <StyleSliders
            dimensions={catalog.styleDimensions}
            traits={draft.styleTraits}
            onChange={(styleTraits) => onChange({ styleTraits })}
          />
        </Part>
      </div>
      <Abilities draft={draft} onChange={onChange} />
    </div>
  )
}

/**
 * Timers look like one more skill, but are kept in a field of their own, `timersEnabled`, and not
 * among the `skillIds`.
 */
function Abilities({ draft, onChange }: CreatorPartProps) {
  const { t, locale } = useI18n()
  const { catalog } = draft
  // Skills that cannot be selected are left out altogether, so the empty notice also shows when
  // the catalog has skills but none to choose.
  const skills = catalog.skills.filter(({ selectable }) => selectable)
  const { timers } = catalog.capabilities
  // The empty notice looks at skills alone and can stand beside the chip for timers. The note on
  // timers appears just when they are not supported, in place of that chip.
  return (
    <Part title={t('orbels.creator.abilities')} hint={t('orbels.cloud.abilities_hint')}>
      {skills.length === 0 && <p className="m-field-hint">{t('orbels.cloud.abilities_empty')}</p>}
      <div className="m-creator-skills">
        {skills.map(({ id, label, note }) => (
          <SkillChip
            key={id}
            label={label[locale.resolved]}
            note={note?.[locale.resolved]}
            checked={draft.skillIds.includes(id)}
            onToggle={() => onChange({ skillIds: toggled(draft.skillIds, id) })}
          />
        ))}
        {timers.supported && (
          <SkillChip
            label={t('orbels.creator.timers')}
            note={t('orbels.creator.timers_hint')}
            checked={draft.timersEnabled}
            onToggle={() => onChange({ timersEnabled: !draft.timersEnabled })}
          />
        )}
      </div>
      {!timers.supported && timers.note && (
        <p className="m-field-hint">{timers.note[locale.resolved]}</p>
      )}
    </Part>
  )
}

interface SkillChipProps {
  label: string
  note?: string
  checked: boolean
  onToggle: () => void
}

/**
 * The label wraps the checkbox, so pressing the text or the note toggles it as well, without an id
 * to link them.
 */
const SkillChip = ({ label, note, checked, onToggle }: SkillChipProps) => (
  <label className="m-creator-skill">
    <input type="checkbox" checked={checked} onChange={onToggle} />
    <span>
      {label}
      {note && <small>{note}</small>}
    </span>
  </label>
)

/**
 * `useId` gives each part its own id, so several can be on the page and each section is still
 * named by its own heading.
 */
function Part({ title, hint, children }: { title: string; hint?: string; children: ReactNode }) {
  const id = useId()
  return (
    <section className="m-creator-part" aria-labelledby={id}>
      <h3 id={id}>{title}</h3>
      {hint && <p className="m-field-hint">{hint}</p>}
      {children}
    </section>
  )
}

interface StyleSlidersProps {
  dimensions: StyleDimension[]
  traits: StyleTrait[]
  onChange: (traits: StyleTrait[]) => void
}

/**
 * One slider for each dimension of the catalog. A trait whose dimension is not in the catalog gets
 * no slider.
 */
function StyleSliders({ dimensions, traits, onChange }: StyleSlidersProps) {
  const language = useI18n().locale.resolved
  // A dimension without a trait stands in the middle at 50, and nothing is stored until it is
  // moved. `??` keeps a stored 0 at the left end, where `||` would make it 50. An input reports
  // text, so moving one step to the right sends '55', which `Number` turns into 55 before
  // `withTrait` puts it among the traits.
  return (
    <ul className="m-creator-style">
      {dimensions.map(({ id, left, right }) => (
        <li key={id}>
          <span>{left[language]}</span>
          <input
            type="range"
            min={0}
            max={100}
            step={5}
            aria-label={`${left[language]} / ${right[language]}`}
            value={traits.find(({ dimensionId }) => dimensionId === id)?.value ?? 50}
            onChange={({ target }) =>
              onChange(withTrait(traits, { dimensionId: id, value: Number(target.value) }))
            }
          />
          <span>{right[language]}</span>
        </li>
      ))}
    </ul>
  )
}
