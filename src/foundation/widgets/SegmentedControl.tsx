import { type CSSProperties, type ReactNode, useId } from 'react'

interface SegmentedControlProps<T extends string> {
  /** Told by screen readers only; put a visible one beside it where the options don't speak. */
  label: string
  options: readonly { value: T; label: string; icon?: ReactNode }[]
  value: T | undefined
  onChange: (value: T) => void
  disabled?: boolean
  /** Icons above their labels. */
  stacked?: boolean
}

/** One choice out of a few that stand side by side. */
export function SegmentedControl<T extends string>({
  label,
  options,
  value,
  onChange,
  disabled,
  stacked,
}: SegmentedControlProps<T>) {
  const name = useId()
  const chosen = options.findIndex((option) => option.value === value)
  const place = { '--m-segments': options.length, '--m-segment': chosen } as CSSProperties

  return (
    <div
      role="radiogroup"
      aria-label={label}
      className={`m-segmented ${stacked ? 'is-stacked' : ''}`}
      style={place}
    >
      {chosen >= 0 && <span className="m-segmented-thumb" />}
      {options.map((option) => (
        <label key={option.value} className="m-segmented-option">
          <input
            type="radio"
            name={name}
            checked={option.value === value}
            disabled={disabled}
            onChange={() => onChange(option.value)}
          />
          {option.icon}
          {option.label}
        </label>
      ))}
    </div>
  )
}
