/*
 * Draws one slider per style dimension of the catalog and reports each move as a whole new list of
 * traits, leaving the state to the parent.
 */
import type { CatalogStyleDimension } from '@/api/orbels/cloud-orbel-catalog'
import type { StyleTrait } from '@/api/orbels/cloud-orbel-records'
import { useI18n } from '@/foundation/i18n/I18nProvider'
import { withTrait } from './creator-form'

interface StyleSlidersProps {
  dimensions: CatalogStyleDimension[]
  traits: StyleTrait[]
  onChange: (traits: StyleTrait[]) => void
}

/**
 * A dimension without a trait stands in the middle, at 50, and gets an entry only once it is
 * moved. Values run from 0 at the left label to 100 at the right one, in steps of 5.
 */
export function StyleSliders({ dimensions, traits, onChange }: StyleSlidersProps) {
  const language = useI18n().locale.resolved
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
