import { type DeviceInfo, getDeviceInfo, toDeviceRegistration } from '@/api/account/device-identity'
import { withClientHeaders } from '@/api/http/client-headers'
import { httpPostJson } from '@/api/http/json-requests'
import { joinServerUrl } from '@/api/http/server-url'
import { APP_VERSION } from '@/foundation/build-config'
import type { MobileClient } from '../mobile-client'

/** Tells the account's server that this device uses it. False when it could not be told. */
async function registerDevice(
  account: { serverUrl: string; accessToken: string | null },
  device: DeviceInfo,
): Promise<boolean> {
  const { serverUrl, accessToken } = account
  if (!serverUrl || !accessToken || !device.deviceId) return false
  const headers = withClientHeaders(
    { Authorization: `Bearer ${accessToken}`, 'Content-Type': 'application/json' },
    device.deviceId,
  )
  const url = joinServerUrl(serverUrl, '/api/client/devices')
  return (await httpPostJson(url, toDeviceRegistration(device), headers)).ok
}

export interface DeviceRegistrationMembers {
  _registerDevice(): Promise<void>
}

export function deviceRegistrationMembers(
  client: Pick<MobileClient, 'authState' | 'getServerUrl'>,
): DeviceRegistrationMembers {
  return {
    async _registerDevice() {
      const { accessToken } = client.authState
      await registerDevice(
        { serverUrl: client.getServerUrl(), accessToken },
        getDeviceInfo(APP_VERSION),
      )
    },
  }
}
