import { useEffect, useRef, useState } from 'react'

const WAIT_S = 60

/**
 * The seconds until another message may be sent. They also pass while the app is in the background,
 * where the user goes to read the message.
 */
export function useResendWait() {
  const [secondsLeft, setSecondsLeft] = useState(0)
  const end = useRef(0)

  useEffect(() => {
    if (secondsLeft === 0) return
    const timer = setTimeout(() => {
      const left = Math.round((end.current - Date.now()) / 1000)
      // A clock that was set back must not make the wait any longer.
      setSecondsLeft(Math.max(0, Math.min(left, secondsLeft - 1)))
    }, 1000)
    return () => clearTimeout(timer)
  }, [secondsLeft])

  const start = () => {
    end.current = Date.now() + WAIT_S * 1000
    setSecondsLeft(WAIT_S)
  }
  return { secondsLeft, start }
}
