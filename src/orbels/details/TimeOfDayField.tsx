import { useEffect, useState } from 'react'
import { useLatest } from '@/foundation/async/use-latest'

/** Hours and minutes are typed one after the other: this long a pause ends the typing. */
const TYPED_MS = 700

interface TimeOfDayFieldProps {
  label: string
  value: string
  onChange: (value: string) => void
}

/** A time such as "02:30". It is told when it is complete, at the latest when the field goes. */
export function TimeOfDayField({ label, value, onChange }: TimeOfDayFieldProps) {
  const [typed, setTyped] = useState<string | null>(null)
  const latest = useLatest({ typed, value, onChange })

  const finish = () => {
    const { typed: time, value: before, onChange: tell } = latest.current
    setTyped(null)
    if (time && time !== before) tell(time)
  }
  const latestFinish = useLatest(finish)

  useEffect(() => {
    if (!typed) return
    const timer = setTimeout(() => latestFinish.current(), TYPED_MS)
    return () => clearTimeout(timer)
  }, [typed, latestFinish])
  useEffect(() => () => latestFinish.current(), [latestFinish])

  return (
    <label className="m-row">
      <span className="m-row-main">{label}</span>
      <input
        type="time"
        className="m-input"
        value={typed ?? value}
        onChange={({ target }) => setTyped(target.value)}
        onBlur={finish}
      />
    </label>
  )
}
