/** The server no longer has what was asked for. */
export function isGoneStatus(status: number): boolean {
  return status === 404 || status === 410
}

/** Worth another try later; 0 stands for no answer at all. */
export function isTransientStatus(status: number): boolean {
  return [0, 408, 502, 503, 504].includes(status)
}

const NETWORK_ERROR =
  /host unreachable|network|failed to (?:fetch|connect)|fetch failed|\bload failed|timed?\s*out|offline|connection|ECONN|ENOTFOUND|EAI_AGAIN|ETIMEDOUT|ENETUNREACH|EHOSTUNREACH|NoRouteToHost|non-JSON|captive portal|invalid (JSON|cloud session)/i

/** Whether an error's text tells of the connection rather than of the request. */
export function isNetworkErrorText(text: string): boolean {
  return NETWORK_ERROR.test(text)
}
