import { type CSSProperties, type ReactNode, useId } from 'react'
import { balancedColumns } from '@/orbels/faces/figure-editor/editor-rows'

interface FigureOptionRowProps {
  label: string
  options: { value: string; name: string; face: ReactNode }[]
  value: string
  maxColumns: number
  onChange: (value: string) => void
}

/** One part of a figure: a single choice out of a few drawings. */
export function FigureOptionRow({
  label,
  options,
  value,
  maxColumns,
  onChange,
}: FigureOptionRowProps) {
  const id = useId()
  const columns = { '--m-columns': balancedColumns(options.length, maxColumns) } as CSSProperties
  return (
    <div role="radiogroup" aria-labelledby={id} className="m-figure-part">
      <p id={id} className="m-field-label">
        {label}
      </p>
      <div className="m-figure-options" style={columns}>
        {options.map((option) => (
          <label key={option.value} className="m-figure-option" title={option.name}>
            <input
              type="radio"
              name={id}
              aria-label={option.name}
              checked={option.value === value}
              onChange={() => onChange(option.value)}
            />
            {option.face}
          </label>
        ))}
      </div>
    </div>
  )
}
