import { useId } from 'react'
import { useQuestionGuard } from '../layout/taps/use-question-guard'

interface ChoiceProps {
  label: string
  value: string
  options: { value: string; label: string }[]
  onChange: (value: string) => void
  disabled?: boolean
  /** The user may be tapping at something else as it appears: that doesn't open the list. */
  comesByItself?: boolean
}

/** A row of a section with one thing chosen out of many. */
export function Choice({
  label,
  value,
  options,
  onChange,
  disabled,
  comesByItself = false,
}: ChoiceProps) {
  const id = useId()
  const ignoreHastyTap = useQuestionGuard(comesByItself)
  return (
    // A list opens before the click.
    <div
      className="m-row m-choice"
      onMouseDownCapture={ignoreHastyTap}
      onClickCapture={ignoreHastyTap}
    >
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
