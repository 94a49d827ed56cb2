import { afterEach, expect, it, vi } from 'vitest'
import { cloudAuthHeaders, cloudJsonHeaders, withClientHeaders } from './client-headers'

const auth = { webUrl: 'https://a.example', accessToken: 'token', deviceId: 'phone-1' }

let now = 0
/** The zone is asked for once in a minute. */
function liveIn(timeZone: string | undefined) {
  now += 60_000
  vi.spyOn(performance, 'now').mockReturnValue(now)
  const resolved = { timeZone } as Intl.ResolvedDateTimeFormatOptions
  vi.spyOn(Intl.DateTimeFormat.prototype, 'resolvedOptions').mockReturnValue(resolved)
}
afterEach(() => vi.restoreAllMocks())

it.each(['UTC', 'Asia/Shanghai', 'America/Argentina/Buenos_Aires', 'Etc/GMT+8'])(
  'names the time zone %s',
  (zone) => {
    liveIn(zone)
    expect(withClientHeaders({ a: 'b' })).toEqual({ a: 'b', 'X-Orbel-Timezone': zone })
  },
)

it.each(['GMT', '', undefined, 'Asia/', '/Shanghai', 'Asia/Shang hai'])(
  'leaves the zone %j out',
  (zone) => {
    liveIn(zone)
    expect(withClientHeaders({}, '')).toEqual({})
  },
)

it('names the account and the device', () => {
  liveIn('GMT')
  const common = { Authorization: 'Bearer token', 'X-Orbel-Device-Id': 'phone-1' }
  expect(cloudAuthHeaders(auth, { Accept: 'text/event-stream' })).toEqual({
    ...common,
    Accept: 'text/event-stream',
  })
  expect(cloudJsonHeaders(auth)).toEqual({ ...common, 'Content-Type': 'application/json' })
})
