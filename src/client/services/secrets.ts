import { runSecretsOperation, type SecretsOperation } from '@/api/secrets/cloud-secrets'
import { getPasteWarningState, postPasteDecision } from '@/api/secrets/paste-warnings'
import type { AuthStateMembers } from '../account/auth-state'

export type SecretMembers = ReturnType<typeof secretMembers>

/** None of these rejects, also when nobody is signed in. */
export function secretMembers(client: Pick<AuthStateMembers, '_getCloudAuth'>) {
  return {
    cloudSecrets: <Op extends SecretsOperation['op']>(operation: SecretsOperation<Op>) =>
      runSecretsOperation(client._getCloudAuth(), operation),

    async fetchSecretPasteWarning() {
      const auth = client._getCloudAuth()
      return auth && getPasteWarningState(auth)
    },

    async recordSecretPasteDecision(decision: PasteDecision) {
      const auth = client._getCloudAuth()
      return auth && postPasteDecision(auth, decision)
    },
  }
}

type PasteDecision = Parameters<typeof postPasteDecision>[1]
