/*
 * Works out who this installation is and shapes that for the server: as a registration, as context
 * for a cloud turn, and as request headers. The functions draw on one `DeviceInfo`, detected on
 * first use from local storage, platform and navigator, then held in a module variable while the
 * app runs. The id outlives a restart, because it is written to local storage when it is created.
 */
import { readLocal, writeLocal } from '@/foundation/state/local-store'
import { nonEmptyTrimmed } from '@/foundation/values/json-values'
import { type PlatformName, platformName } from '@/platform/platform-name'
import { withClientHeaders } from '../http/client-headers'

const DEVICE_ID_KEY = 'orbel_device_id'
const DEVICE_NAME_KEY = 'orbel_device_name'

/** This installation, as the server knows it. */
export interface DeviceInfo {
  deviceId: string
  platform: PlatformName
  client: 'web' | 'mobile'
  deviceName: string
  appVersion?: string
  osVersion?: string
}

/** Registers the installation as a device of the account; also part of the sign-in requests. */
export type DeviceRegistration = Pick<DeviceInfo, 'deviceId' | 'platform' | 'client'> &
  Partial<DeviceInfo>

/** Tells the agent of a cloud turn where the user writes from. */
export type ClientContext = Pick<DeviceInfo, 'platform' | 'client'> &
  Partial<Pick<DeviceInfo, 'appVersion' | 'osVersion' | 'deviceName'>>

/**
 * Holding it also keeps the id stable where storage is forbidden: a second detection would find
 * nothing stored and create another id.
 */
let held: DeviceInfo | undefined

/** Built by the first caller, then kept; a caller that knows the app's version puts it in. */
export function getDeviceInfo(appVersion?: string): DeviceInfo {
  held ??= detectDevice()
  // Makes a new object, so one that was handed out earlier doesn't change under its holder. An
  // empty or missing version leaves the held one in place.
  if (appVersion && appVersion !== held.appVersion) held = { ...held, appVersion }
  return held
}

export function currentDeviceId(): string {
  return getDeviceInfo().deviceId
}

export function toDeviceRegistration(device: DeviceInfo): DeviceRegistration {
  // Empty texts become undefined, and JSON leaves such keys out.
  return {
    ...device,
    deviceName: device.deviceName || undefined,
    appVersion: device.appVersion || undefined,
    osVersion: device.osVersion || undefined,
  }
}

export function currentDeviceRegistration(appVersion: string): DeviceRegistration {
  return toDeviceRegistration(getDeviceInfo(appVersion))
}

export function toClientContext(device: DeviceInfo): ClientContext {
  return {
    platform: device.platform,
    client: device.client,
    appVersion: nonEmptyTrimmed(device.appVersion),
    osVersion: nonEmptyTrimmed(device.osVersion),
    deviceName: nonEmptyTrimmed(device.deviceName),
  }
}

/** `deviceId` null leaves the device out. */
export function withCurrentDeviceHeaders(
  headers: Record<string, string>,
  deviceId: string | null = currentDeviceId(),
): Record<string, string> {
  // Null gets past the default parameter, which steps in for undefined alone, and is turned into
  // undefined here so that no device header is set.
  return withClientHeaders(headers, deviceId ?? undefined)
}

function detectDevice(): DeviceInfo {
  return {
    deviceId: storedDeviceId(),
    platform: platformName,
    client: platformName === 'web' ? 'web' : 'mobile',
    deviceName: normalizeDeviceName(readLocal(DEVICE_NAME_KEY)) ?? defaultDeviceName(),
    osVersion: globalThis.navigator?.userAgent,
  }
}

function storedDeviceId(): string {
  const stored = readLocal(DEVICE_ID_KEY)
  // An empty stored id counts as none and is replaced.
  if (stored) return stored
  const created = crypto.randomUUID()
  writeLocal(DEVICE_ID_KEY, created)
  return created
}

function defaultDeviceName(): string {
  if (platformName === 'ios') return 'iOS Device'
  if (platformName === 'android') return 'Android Device'
  return normalizeDeviceName(globalThis.navigator?.platform) ?? 'Web Client'
}

/**
 * Trims first, so that the ending is found in ' Pad.LOCAL ', which gives 'Pad'. A name with
 * nothing left becomes undefined, not '', so that the callers' `??` moves on to the fallback.
 */
function normalizeDeviceName(name: string | null | undefined): string | undefined {
  return name?.trim().replace(/\.local$/i, '') || undefined
}
