import type { Bytes, HarnessPasswordChallenge } from './access-proof'

/** Keys made from passwords that were right, so that nobody types one anew after a short loss. */
export const harnessAccessKeys = new Map<string, Bytes>()

/** Another password has another salt, and never finds the old key. */
export const accessKeyCacheId = (
  computerId: string,
  { salt, iterations }: Pick<HarnessPasswordChallenge, 'salt' | 'iterations'>,
): string => `${computerId}|${salt}|${iterations}`

export function forgetHostAccessKeys(computerId: string): void {
  for (const id of harnessAccessKeys.keys()) {
    if (id.startsWith(`${computerId}|`)) harnessAccessKeys.delete(id)
  }
}

export const clearHarnessAccessKeys = (): void => harnessAccessKeys.clear()
