/** What a build can set, as environment variables of the build command named ORBEL_BUILD_…. */
const settings: Record<string, string | undefined> = import.meta.env ?? {}

export type BuildFlavour = 'cn' | 'intl'

/** That of package.json: vite.config.ts hands it on. */
export const APP_VERSION = settings.ORBEL_BUILD_VERSION || ''
export const APP_ENV = settings.ORBEL_BUILD_ENV || 'prod'
export const BUILD_FLAVOUR: BuildFlavour = settings.ORBEL_BUILD_FLAVOUR === 'cn' ? 'cn' : 'intl'

/** Shows the sections meant for developers. */
export const IS_DEV_BUILD = settings.ORBEL_BUILD_DEV === '1'

/** The server of this build; without the setting, the one that served the page. */
export const SERVER_URL = (
  settings.ORBEL_BUILD_SERVER_URL ||
  globalThis.location?.origin ||
  'http://localhost:8787'
).replace(/\/+$/, '')

/** Addresses, separated by blanks, that older versions saved for this server. */
export const FORMER_SERVER_URLS = (settings.ORBEL_BUILD_FORMER_SERVER_URLS || '')
  .split(/\s+/)
  .filter(Boolean)

/** The site with the terms, the privacy policy and the password help. */
export const WEBSITE_URL = (settings.ORBEL_BUILD_WEBSITE_URL || SERVER_URL).replace(/\/+$/, '')

const SCHEMES: Record<BuildFlavour, string> = { cn: 'orbel', intl: 'orbel-intl' }

/** Links of these schemes open the app: the build's own first, then the one of older versions. */
export const APP_URL_SCHEME = settings.ORBEL_BUILD_URL_SCHEME || SCHEMES[BUILD_FLAVOUR]
export const LEGACY_URL_SCHEME = SCHEMES.cn
export const ALL_URL_SCHEMES = [...new Set([APP_URL_SCHEME, ...Object.values(SCHEMES)])]

/** Both ends of the notes sync must agree on these two. */
export const SYNC_KEY_LABEL = settings.ORBEL_BUILD_SYNC_KEY_LABEL || 'orbel-sync-key'
export const SYNC_COMPRESSION = settings.ORBEL_BUILD_SYNC_COMPRESSION === 'raw' ? 'raw' : 'zlib'

/** Part of the proof that the user knows a computer's password; the computer's program has the same. */
export const HARNESS_PROOF_LABEL = settings.ORBEL_BUILD_HARNESS_PROOF_LABEL || 'harness-access-v1'

/** Only the project's own server shows its screens as pictures, without a video service. */
export const TAKES_PICTURE_STREAMS = !settings.ORBEL_BUILD_SERVER_URL
