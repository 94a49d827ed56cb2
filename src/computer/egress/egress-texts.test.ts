import { expect, it } from 'vitest'
import type { EgressOverview } from '@/api/account/browser-egress-service'
import { egressLoadErrorText, egressStatusLine } from './egress-texts'

const t = (key: string) => key.replace('settings.desktop.', '')

it.each([
  ['', 'load_error'],
  ['HTTP 502', 'load_error'],
  ['Failed to load egress settings (500)', 'load_error'],
  ['Route NOT  found', 'load_error_unsupported'],
  ['Failed (404)', 'load_error_unsupported'],
  ['Failed to fetch', 'network.offline_banner'],
  ['Too many changes (wait 5 minutes)', 'Too many changes (wait 5 minutes)'],
])('the failure "%s" reads %s', (text, shown) => {
  expect(egressLoadErrorText(text, t)).toBe(shown)
  // A change that failed is not told as settings that can't be shown.
  expect(egressLoadErrorText(text, t, 'save')).toBe(shown.replace(/^load_error$/, 'save_error'))
})

type Changes = Partial<Omit<EgressOverview, 'status'>> & {
  status?: Partial<EgressOverview['status']>
}

const overview = ({ status, ...changes }: Changes) =>
  ({
    route: 'device',
    failPolicy: 'default',
    devices: [{ deviceId: 'mac', name: 'Mac', current: false }],
    status: { desktopRunning: true, activeDeviceId: 'mac', deviceConnected: false, ...status },
    ...changes,
  }) as EgressOverview

it.each<[Changes, string | undefined]>([
  [{ route: 'default' }, undefined],
  [{ status: { desktopRunning: false, deviceConnected: true } }, 'status_not_running'],
  [{ status: { deviceConnected: true } }, 'status_device'],
  [{ status: { effective: 'device' } }, 'status_offline'],
  [{}, 'status_fallback'],
  [{ failPolicy: 'wait' }, 'status_waiting'],
  [{ devices: [] }, 'status_waiting'],
])('%j: %s', (changes, line) => {
  expect(egressStatusLine(t, overview(changes))).toBe(line)
})
