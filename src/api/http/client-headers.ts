type Headers = Record<string, string>

/** What every call for a signed-in account needs. */
export interface CloudAuth {
  webUrl: string
  accessToken: string
  deviceId: string
}

/** The server reads only "UTC" and names such as "Asia/Shanghai" or "Etc/GMT+8". */
const TIMEZONE = /^(?:UTC|[A-Za-z][\w+-]*(?:\/[\w+-]+)+)$/

function detectTimezone(): string | undefined {
  try {
    const { timeZone } = new Intl.DateTimeFormat().resolvedOptions()
    return TIMEZONE.test(timeZone) ? timeZone : undefined
  } catch {
    return undefined
  }
}

export function withTimezoneHeader(headers: Headers): Headers {
  const timezone = detectTimezone()
  return timezone ? { ...headers, 'X-Orbel-Timezone': timezone } : { ...headers }
}

export function withClientHeaders(headers: Headers, deviceId?: string): Headers {
  const result = withTimezoneHeader(headers)
  if (deviceId) result['X-Orbel-Device-Id'] = deviceId
  return result
}

export function cloudAuthHeaders(auth: CloudAuth, extra: Headers = {}): Headers {
  const headers = { Authorization: `Bearer ${auth.accessToken}`, ...extra }
  return withClientHeaders(headers, auth.deviceId)
}

export function cloudJsonHeaders(auth: CloudAuth): Headers {
  return cloudAuthHeaders(auth, { 'Content-Type': 'application/json' })
}
