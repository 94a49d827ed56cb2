import { useEffect, useState } from 'react'
import { useClient } from '@/client/ClientProvider'
import { resolveTimezoneOffset } from '@/foundation/time/zoned-time'

/** The zone that the user has set, or the device's, with its offset as it is now. */
export function useUserTimeZone(): { tz: string; tzOffsetMinutes: number } {
  const client = useClient()
  const [zone, setZone] = useState(() => client.getAuthStateSync().timezone?.timezone)
  useEffect(
    () => client.onAuthStateChanged(({ timezone }) => setZone(timezone?.timezone)),
    [client],
  )
  return resolveTimezoneOffset(zone)
}
