import { isRecord } from '@/foundation/values/json-values'

const TRUE_VALUES: unknown[] = [true, 1, '1', 'true']
const FALSE_VALUES: unknown[] = [false, 0, '0', 'false']

/** Where servers of different ages put the remote-access flag of an account answer. */
const FLAG_HOLDERS = ['user', 'account', 'profile', 'features', 'client', 'device']

/** Whether the user's computers may be reached from here; null when the answer doesn't say. */
export function resolveAllowRemoteAccess(answer: unknown): boolean | null {
  if (!isRecord(answer)) return parseAllowRemoteAccess(answer)
  const own = parseAllowRemoteAccess(answer.allowRemoteAccess ?? answer.allow_remote_access)
  if (own !== null) return own
  for (const holder of FLAG_HOLDERS) {
    const nested = answer[holder]
    const found = isRecord(nested) ? resolveAllowRemoteAccess(nested) : null
    if (found !== null) return found
  }
  return null
}

function parseAllowRemoteAccess(value: unknown): boolean | null {
  if (isRecord(value)) {
    return parseAllowRemoteAccess(value.allowRemoteAccess ?? value.enabled ?? value.allowed)
  }
  if (TRUE_VALUES.includes(value)) return true
  return FALSE_VALUES.includes(value) ? false : null
}
