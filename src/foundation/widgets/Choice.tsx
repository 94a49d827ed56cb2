import { useId } from 'react'

interface ChoiceProps {
  label: string
  value: string
  options: { value: string; label: string }[]
  onChange: (value: string) => void
  disabled?: boolean
}

/** A row of a section with one thing chosen out of many. */
export function Choice({ label, value, options, onChange, disabled }: ChoiceProps) {
  const id = useId()
  return (
    <div className="m-row m-choice">
      <label className="m-row-texts" htmlFor={id}>
        <span className="m-row-title">{label}</span>
      </label>
      <select
        id={id}
        className="m-input"
        value={value}
        disabled={disabled}
        onChange={(event) => onChange(event.target.value)}
      >
        {options.map((option) => (
          <option key={option.value} value={option.value}>
            {option.label}
          </option>
        ))}
      </select>
    </div>
  )
}
