import { headerIn, type PlainHeaders } from '../http/client-headers'
import { joinServerUrl } from '../http/server-url'

/** The response header in which the server states its version. */
const SERVER_VERSION_HEADER = 'X-Orbel-Version'

export function buildHealthUrl(serverUrl: string): string {
  return joinServerUrl(serverUrl, '/api/health')
}

export function readServerVersionHeader(headers: Headers | PlainHeaders): string | undefined {
  const version =
    headers instanceof Headers
      ? headers.get(SERVER_VERSION_HEADER)
      : headerIn(headers, SERVER_VERSION_HEADER)
  return version?.trim() || undefined
}

export function isVersionAtLeast(version: string | null | undefined, minimum: string): boolean {
  const actual = parseVersion(version)
  const wanted = parseVersion(minimum)
  if (!actual || !wanted) return false
  const [difference = 0] = actual.map((part, index) => part - (wanted[index] ?? 0)).filter(Boolean)
  return difference >= 0
}

/** Whatever follows the three numbers, such as "-beta", doesn't count. */
function parseVersion(version: string | null | undefined): number[] | undefined {
  return version
    ?.trim()
    .match(/^v?(\d+)\.(\d+)\.(\d+)/)
    ?.slice(1)
    .map(Number)
}

export function formatVersionLabel(
  appVersion: string | null | undefined,
  serverVersion: string | null | undefined,
): string | undefined {
  const app = withoutLeadingV(appVersion)
  const server = withoutLeadingV(serverVersion)
  return [app && `v${app}`, server && `api v${server}`].filter(Boolean).join(' · ') || undefined
}

function withoutLeadingV(version: string | null | undefined): string | undefined {
  return version?.trim().replace(/^v/, '')
}
