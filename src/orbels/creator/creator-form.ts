/*
 * Holds the rules of the creator form apart from React: how a draft is proposed or fitted to a
 * newly loaded catalog, what keeps it from being sent, and what is sent. A draft may keep choices
 * the server no longer offers, and the input for the server is filtered when it is built. List
 * helpers return new arrays and leave the ones they are given alone.
 */
import {
  type CloudOrbelCatalog,
  defaultCloudCatalogStyleTraits,
  selectableCloudCatalogSkillIds,
} from '@/api/orbels/cloud-orbel-catalog'
import type { StyleTrait } from '@/api/orbels/cloud-orbel-records'
import type { NewCloudOrbel } from '@/api/orbels/cloud-orbels'
import { DEFAULT_AVATAR_ID } from '@/api/orbels/orbel-avatar-display'
import type { OrbelDraft } from '@/client/orbels/new-orbel'
import type { Locale } from '@/foundation/i18n/locale'
import type { Translate } from '@/foundation/i18n/translate'
import { cloudOrbelErrorText, isRefusedAvatarId } from '../cloud-orbel-error-text'
import { formatFigureId, randomFigure } from '../faces/figure/figure-parts'

/**
 * What the catalog proposes, or what the user has made of it: that stays as long as it is offered. A soul
 * that is still a template's follows the language.
 */
export function draftFrom(
  catalog: CloudOrbelCatalog,
  locale: Locale,
  earlier: OrbelDraft | null,
): OrbelDraft {
  // Looked up in the new catalog, so a template that has been dropped counts as none and its text
  // is kept as the user's own.
  const template = catalog.soulTemplates.find(({ id }) => id === earlier?.templateId)
  const portraitId = catalog.avatars[0]?.id ?? DEFAULT_AVATAR_ID
  if (earlier) {
    const isOffered = catalog.avatars.some(({ id }) => id === earlier.portraitId)
    // Compared with the bodies in every language, because the soul may still be in the one the app
    // has just left. 'Be calm.' becomes the Chinese body under 'zh', while a single changed letter
    // makes it the user's text.
    const isTemplate = template && Object.values(template.body).includes(earlier.soul)
    // Traits and skills pass through unchecked; skills are filtered in createInput.
    return {
      ...earlier,
      catalog,
      portraitId: isOffered ? earlier.portraitId : portraitId,
      soul: isTemplate ? template.body[locale] : earlier.soul,
    }
  }
  // An empty template list leaves this undefined, and the draft then starts without a template or
  // a soul.
  const [proposed] = catalog.soulTemplates
  return {
    catalog,
    name: '',
    face: 'figure',
    figureId: formatFigureId(randomFigure()),
    portraitId,
    templateId: proposed?.id ?? '',
    soul: proposed?.body[locale] ?? '',
    styleTraits: defaultCloudCatalogStyleTraits(catalog),
    skillIds: selectableCloudCatalogSkillIds(catalog),
    timersEnabled: true,
  }
}

export const avatarIdOf = ({ face, figureId, portraitId }: OrbelDraft): string =>
  face === 'figure' ? figureId : portraitId

/** What is missing before the orbel can be made. */
export function missingIn({ name, soul }: OrbelDraft): 'name' | 'soul' | null {
  // Spaces alone count as missing, which fits createInput, where both texts are trimmed.
  if (!name.trim()) return 'name'
  return soul.trim() ? null : 'soul'
}

/**
 * Replaces the trait of the same dimension in its place or appends it, so the order of the others
 * holds.
 */
export function withTrait(traits: StyleTrait[], changed: StyleTrait): StyleTrait[] {
  const isKnown = traits.some(({ dimensionId }) => dimensionId === changed.dimensionId)
  if (!isKnown) return [...traits, changed]
  return traits.map((trait) => (trait.dimensionId === changed.dimensionId ? changed : trait))
}

export const toggled = (ids: string[], id: string): string[] =>
  ids.includes(id) ? ids.filter((known) => known !== id) : [...ids, id]

/** The first words of a new orbel. */
export const greetingOf = ({ name }: OrbelDraft, locale: Locale): string =>
  locale === 'zh' ? `你好，我是${name.trim()}。` : `Hi, I'm ${name.trim()}.`

/**
 * Expects a draft that missingIn has passed, for it doesn't check for blanks itself. Skills and
 * timers are cut down to what the draft's own catalog allows: ['old', 'files'] is sent as
 * ['files'] when only 'files' is offered.
 */
export function createInput(draft: OrbelDraft, locale: Locale): NewCloudOrbel {
  const { catalog } = draft
  const offered = selectableCloudCatalogSkillIds(catalog)
  return {
    name: draft.name.trim(),
    avatarId: avatarIdOf(draft),
    soul: draft.soul.trim(),
    soulTemplateId: draft.templateId,
    styleTraits: draft.styleTraits,
    skillIds: draft.skillIds.filter((id) => offered.includes(id)),
    previewGreeting: greetingOf(draft, locale),
    locale,
    timersEnabled: catalog.capabilities.timers.supported && draft.timersEnabled,
  }
}

/** Why the orbel could not be made. */
export function creationErrorText(error: unknown, draft: OrbelDraft | null, t: Translate): string {
  // The figure text needs both a drawn figure and a refused avatar id; a refused portrait gets the
  // general text.
  const isFigure = draft?.face === 'figure' && isRefusedAvatarId(error)
  return isFigure ? t('orbels.avatar_edit.cloud_figure_unsupported') : cloudOrbelErrorText(error, t)
}
