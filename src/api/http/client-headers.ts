/** What every call for a signed-in account needs. */
export interface CloudAuth {
  webUrl: string
  accessToken: string
  deviceId: string
}

/** The server reads only "UTC" and names such as "Asia/Shanghai" or "Etc/GMT+8". */
const TIMEZONE = /^(?:UTC|[A-Za-z][\w+-]*(?:\/[\w+-]+)+)$/

/** Asking takes the browser milliseconds, and each request needs it; but users travel. */
const KNOWN_FOR_MS = 60_000
let known: { timezone?: string; until: number } = { until: 0 }

function detectTimezone(): string | undefined {
  const now = performance.now()
  if (now < known.until) return known.timezone
  known = { until: now + KNOWN_FOR_MS }
  try {
    const { timeZone } = new Intl.DateTimeFormat().resolvedOptions()
    if (TIMEZONE.test(timeZone)) known.timezone = timeZone
  } catch {
    // The server takes its own then.
  }
  return known.timezone
}

export function withTimezoneHeader(headers: PlainHeaders): PlainHeaders {
  const timezone = detectTimezone()
  return timezone ? { ...headers, 'X-Orbel-Timezone': timezone } : { ...headers }
}

export function withClientHeaders(headers: PlainHeaders, deviceId?: string): PlainHeaders {
  const result = withTimezoneHeader(headers)
  if (deviceId) result['X-Orbel-Device-Id'] = deviceId
  return result
}

export function cloudAuthHeaders(auth: CloudAuth, extra: PlainHeaders = {}): PlainHeaders {
  const headers = { Authorization: `Bearer ${auth.accessToken}`, ...extra }
  return withClientHeaders(headers, auth.deviceId)
}

export function cloudJsonHeaders(auth: CloudAuth): PlainHeaders {
  return cloudAuthHeaders(auth, { 'Content-Type': 'application/json' })
}

/** Headers as a record, the form in which the phone's own HTTP takes and gives them. */
export type PlainHeaders = Record<string, string>

/** Names of headers may be written in any letter case. */
export function headerIn(headers: Readonly<PlainHeaders>, name: string): string | null {
  const wanted = name.toLowerCase()
  const found = Object.entries(headers).find(([header]) => header.toLowerCase() === wanted)
  return found?.[1] ?? null
}
