export type PlatformName = 'ios' | 'android' | 'web'

declare global {
  /** The phone's web view defines this before any script of the page runs. */
  var Capacitor: { getPlatform?: () => string } | undefined
}

function detectPlatform(): PlatformName {
  const name = globalThis.Capacitor?.getPlatform?.()
  return name === 'ios' || name === 'android' ? name : 'web'
}

export let platformName: PlatformName = detectPlatform()
export let IS_ANDROID = platformName === 'android'
export let IS_NATIVE = platformName !== 'web'

/** Lets a test act as another platform; importers see the new values at once. */
export function replacePlatform(name: PlatformName): void {
  platformName = name
  IS_ANDROID = name === 'android'
  IS_NATIVE = name !== 'web'
}
