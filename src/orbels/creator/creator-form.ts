import {
  type CloudOrbelCatalog,
  defaultCloudCatalogStyleTraits,
  selectableCloudCatalogSkillIds,
} from '@/api/orbels/cloud-orbel-catalog'
import type { StyleTrait } from '@/api/orbels/cloud-orbel-records'
import type { NewCloudOrbel } from '@/api/orbels/cloud-orbels'
import { DEFAULT_AVATAR_ID } from '@/api/orbels/orbel-avatar-display'
import type { Locale } from '@/foundation/i18n/locale'
import { type FigureParts, formatFigureId, randomFigure } from '../faces/figure/figure-parts'

/** What the user has chosen so far for a new orbel. */
export interface CreatorForm {
  name: string
  face: 'figure' | 'portrait'
  figure: FigureParts
  portraitId: string
  templateId: string
  soul: string
  styleTraits: StyleTrait[]
  skillIds: string[]
  timersEnabled: boolean
}

/** The form with what the catalog proposes; name and face stay as the user made them. */
export function formFromCatalog(
  catalog: CloudOrbelCatalog,
  locale: Locale,
  earlier?: CreatorForm,
): CreatorForm {
  const [template] = catalog.soulTemplates
  return {
    name: earlier?.name ?? '',
    face: earlier?.face ?? 'figure',
    figure: earlier?.figure ?? randomFigure(),
    portraitId: catalog.avatars[0]?.id ?? DEFAULT_AVATAR_ID,
    templateId: template?.id ?? '',
    soul: template?.body[locale] ?? '',
    styleTraits: defaultCloudCatalogStyleTraits(catalog),
    skillIds: selectableCloudCatalogSkillIds(catalog),
    timersEnabled: true,
  }
}

export const avatarIdOf = ({ face, figure, portraitId }: CreatorForm): string =>
  face === 'figure' ? formatFigureId(figure) : portraitId

/** What is missing before the orbel can be made. */
export function missingIn({ name, soul }: CreatorForm): 'name' | 'soul' | null {
  if (!name.trim()) return 'name'
  return soul.trim() ? null : 'soul'
}

export function withTrait(traits: StyleTrait[], changed: StyleTrait): StyleTrait[] {
  const isKnown = traits.some(({ dimensionId }) => dimensionId === changed.dimensionId)
  if (!isKnown) return [...traits, changed]
  return traits.map((trait) => (trait.dimensionId === changed.dimensionId ? changed : trait))
}

export const toggled = (ids: string[], id: string): string[] =>
  ids.includes(id) ? ids.filter((known) => known !== id) : [...ids, id]

export function createInput(
  form: CreatorForm,
  catalog: CloudOrbelCatalog,
  greeting: string,
  locale: Locale,
): NewCloudOrbel {
  const offered = selectableCloudCatalogSkillIds(catalog)
  return {
    name: form.name.trim(),
    avatarId: avatarIdOf(form),
    soul: form.soul.trim(),
    soulTemplateId: form.templateId,
    styleTraits: form.styleTraits,
    skillIds: form.skillIds.filter((id) => offered.includes(id)),
    ...(greeting && { previewGreeting: greeting }),
    locale,
    timersEnabled: catalog.capabilities.timers.supported && form.timersEnabled,
  }
}
