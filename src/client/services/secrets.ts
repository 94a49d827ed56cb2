import {
  getPasteWarningState,
  postPasteDecision,
  runSecretsOperation,
  type SecretsOperation,
} from '@/api/secrets/cloud-secrets'
import type { Account } from '../account/account'

export type SecretMembers = ReturnType<typeof secretMembers>

/** None of these rejects, also when nobody is signed in. */
export function secretMembers(account: Pick<Account, 'cloudAuth'>) {
  return {
    cloudSecrets: <Op extends SecretsOperation['op']>(operation: SecretsOperation<Op>) =>
      runSecretsOperation(account.cloudAuth(), operation),

    async fetchSecretPasteWarning() {
      const auth = account.cloudAuth()
      return auth && getPasteWarningState(auth)
    },

    async recordSecretPasteDecision(decision: PasteDecision) {
      const auth = account.cloudAuth()
      return auth && postPasteDecision(auth, decision)
    },
  }
}

type PasteDecision = Parameters<typeof postPasteDecision>[1]
