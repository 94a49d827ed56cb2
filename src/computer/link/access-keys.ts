import type { Bytes, HarnessPasswordChallenge } from './access-proof'

/** Keys made from passwords that were right, so that nobody types one anew after a short loss. */
export const harnessAccessKeys = new Map<string, Bytes>()

/** Another password has another salt, and never finds the old key. */
export const accessKeyCacheId = (
  hostId: string,
  { salt, iterations }: Pick<HarnessPasswordChallenge, 'salt' | 'iterations'>,
): string => `${hostId}|${salt}|${iterations}`

export function forgetHostAccessKeys(hostId: string): void {
  for (const id of harnessAccessKeys.keys()) {
    if (id.startsWith(`${hostId}|`)) harnessAccessKeys.delete(id)
  }
}

export const clearHarnessAccessKeys = (): void => harnessAccessKeys.clear()
