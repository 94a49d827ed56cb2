import type { ReactNode } from 'react'
import { useI18n } from '@/foundation/i18n/I18nProvider'
import { IconButton } from '@/foundation/widgets/IconButton'
import { IconChevronDown, IconGrid, IconList } from '@/foundation/widgets/icons'
import type { OrbelsLayout } from './use-orbels-layout'

interface OrbelsHeadingProps {
  count: number
  isCollapsed: boolean
  onToggle: () => void
  layout: OrbelsLayout
  /** None while there is nothing to lay out. */
  onLayoutChange: ((layout: OrbelsLayout) => void) | undefined
  /** What else can be done here. */
  children?: ReactNode
}

const LAYOUTS = [
  ['list', IconList],
  ['grid', IconGrid],
] as const

/** Folds the orbels of a home away, and lays them out. */
export function OrbelsHeading(props: OrbelsHeadingProps) {
  const { t } = useI18n()
  const { count, isCollapsed, onToggle, layout, onLayoutChange, children } = props
  return (
    <div className="m-home-heading">
      <h2>
        <button
          type="button"
          className="m-home-toggle"
          aria-expanded={!isCollapsed}
          onClick={onToggle}
        >
          <IconChevronDown />
          <span>
            {t('orbels.heading')} <span className="m-home-count">({count})</span>
          </span>
        </button>
      </h2>
      {onLayoutChange &&
        LAYOUTS.map(([value, Icon]) => (
          <IconButton
            key={value}
            label={t(`orbels.layout.${value}`)}
            aria-pressed={layout === value}
            onClick={() => onLayoutChange(value)}
          >
            <Icon size={18} />
          </IconButton>
        ))}
      {children}
    </div>
  )
}
