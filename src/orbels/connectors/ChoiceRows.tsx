/*
 * Renders a titled group of radio rows that holds no choice of its own. The checked row follows
 * from the value passed in, and a click just reports the option's value, so the row changes once
 * the parent passes that value back.
 */
import { type ReactNode, useId } from 'react'
import { IconCheck } from '@/foundation/widgets/icons'
import { Section } from '@/foundation/widgets/Section'

interface ChoiceRowsProps<Value extends string> {
  title: string
  note?: ReactNode
  options: readonly { value: Value; label: string }[]
  value: Value
  disabled?: boolean
  onChange: (value: Value) => void
}

/** One choice out of a few whose names need a line or two each. */
export function ChoiceRows<Value extends string>({
  title,
  note,
  options,
  value,
  disabled,
  onChange,
}: ChoiceRowsProps<Value>) {
  // Radios with the same name count as one group for the browser, so a fixed name would tie two of
  // these lists on one page together.
  const name = useId()
  return (
    <Section title={title} note={note}>
      <div role="radiogroup" aria-label={title}>
        {options.map((option) => (
          <label key={option.value} className="m-row m-choice-row">
            <input
              type="radio"
              name={name}
              checked={option.value === value}
              disabled={disabled}
              onChange={() => onChange(option.value)}
            />
            <span className="m-row-main">{option.label}</span>
            <IconCheck size={20} />
          </label>
        ))}
      </div>
    </Section>
  )
}
