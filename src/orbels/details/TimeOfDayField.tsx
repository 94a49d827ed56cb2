import { useEffect, useState } from 'react'
import { useLatest } from '@/foundation/async/use-latest'

interface TimeOfDayFieldProps {
  label: string
  value: string
  onChange: (value: string) => void
}

/**
 * A time such as "02:30". Each digit typed makes a whole time of its own, so it is told only when the
 * user leaves the field, or the field goes.
 */
export function TimeOfDayField({ label, value, onChange }: TimeOfDayFieldProps) {
  const [typed, setTyped] = useState<string | null>(null)
  const latestFinish = useLatest(() => {
    setTyped(null)
    if (typed && typed !== value) onChange(typed)
  })
  useEffect(() => () => latestFinish.current(), [latestFinish])

  return (
    <label className="m-row">
      <span className="m-row-main">{label}</span>
      <input
        type="time"
        className="m-input"
        value={typed ?? value}
        onChange={({ target }) => setTyped(target.value)}
        onKeyDown={({ key, currentTarget }) => key === 'Enter' && currentTarget.blur()}
        onBlur={() => latestFinish.current()}
      />
    </label>
  )
}
