import type { DeviceRegistration } from '@/api/account/device-identity'
import { type JsonObject, nonEmptyTrimmed, oneOf } from '@/foundation/values/json-values'
import { requiredText } from '../core/request-body'

/** What an installation of the app says of itself. */
export function readDevice(told: JsonObject): DeviceRegistration {
  const platform = oneOf(told.platform, ['ios', 'android', 'web']) ?? 'web'
  return {
    deviceId: requiredText(told, 'deviceId'),
    platform,
    client: platform === 'web' ? 'web' : 'mobile',
    deviceName: nonEmptyTrimmed(told.deviceName),
    appVersion: nonEmptyTrimmed(told.appVersion),
    osVersion: nonEmptyTrimmed(told.osVersion),
  }
}
