import { finiteNumber, type JsonObject } from '@/foundation/values/json-values'
import type { CloudAuth } from '../http/client-headers'
import {
  type CloudSecret,
  normalizePasteWarning,
  normalizeSecretsOverview,
  readSecret,
  readSecretLeak,
  type SecretLeak,
  type SecretLeakStatus,
  type SecretPasteWarningState,
  type SecretsOverview,
} from './secret-records'
import { requestSecrets, type SecretsResult, secretsResult } from './secrets-request'

export interface SecretInput {
  name?: string
  label?: string
  description?: string
  value?: string
}

/** What each operation takes. */
interface SecretsInputs {
  overview: object
  /** `replace` takes the place of a secret of that name, which is refused otherwise. */
  create: { input: SecretInput & { replace?: boolean } }
  update: { id: string; input: SecretInput }
  delete: { id: string }
  leak: { id: string; status: SecretLeakStatus }
  paste_warning: { muted: boolean }
  import_auto: { autoApprove: boolean }
}

interface SavedSecret {
  secret: CloudSecret
  /** In how many chat messages the value was blotted out. */
  maskedMessages: number
}

/** What each operation answers. */
interface SecretsOutcomes {
  overview: { overview: SecretsOverview }
  create: SavedSecret
  update: SavedSecret
  delete: object
  leak: { leak: SecretLeak }
  paste_warning: { state: SecretPasteWarningState }
  import_auto: { autoApprove: boolean }
}

type Op = keyof SecretsInputs

export type SecretsOperation<Name extends Op = Op> = {
  [Each in Name]: { op: Each } & SecretsInputs[Each]
}[Name]

const operations: {
  [Name in Op]: (
    auth: CloudAuth,
    operation: SecretsOperation<Name>,
  ) => Promise<SecretsResult<SecretsOutcomes[Name]>>
} = {
  async overview(auth) {
    const result = await requestSecrets(auth, 'GET', '')
    return secretsResult(result, 'Failed to load secrets', (answer) => ({
      overview: normalizeSecretsOverview(answer),
    }))
  },
  async create(auth, { input }) {
    const result = await requestSecrets(auth, 'POST', '', input)
    return secretsResult(result, 'Failed to save secret', readSavedSecret)
  },
  async update(auth, { id, input }) {
    const result = await requestSecrets(auth, 'PATCH', `/${encodeURIComponent(id)}`, input)
    return secretsResult(result, 'Failed to save secret', readSavedSecret)
  },
  async delete(auth, { id }) {
    const result = await requestSecrets(auth, 'DELETE', `/${encodeURIComponent(id)}`)
    return secretsResult(result, 'Failed to delete secret', () => ({}))
  },
  async leak(auth, { id, status }) {
    const path = `/leaks/${encodeURIComponent(id)}`
    const result = await requestSecrets(auth, 'PATCH', path, { status })
    return secretsResult(result, 'Failed to update leak', (answer) => {
      const leak = readSecretLeak(answer.leak)
      return leak ? { leak } : null
    })
  },
  async paste_warning(auth, { muted }) {
    const result = await requestSecrets(auth, 'PUT', '/paste-warnings', { muted })
    return secretsResult(result, 'Failed to update paste warning', () => {
      const state = normalizePasteWarning(result.data)
      return state && { state }
    })
  },
  async import_auto(auth, { autoApprove }) {
    const result = await requestSecrets(auth, 'PUT', '/import-prefs', { autoApprove })
    return secretsResult(result, 'Failed to update import preference', (answer) => ({
      autoApprove: answer.autoApprove === true,
    }))
  },
}

function readSavedSecret(answer: JsonObject): SavedSecret | null {
  const secret = readSecret(answer.secret)
  return secret ? { secret, maskedMessages: finiteNumber(answer.maskedMessages) ?? 0 } : null
}

/** Everything that the settings do with the secrets kept on the server. Never throws. */
export async function runSecretsOperation<Name extends Op>(
  auth: CloudAuth | null,
  operation: SecretsOperation<Name>,
): Promise<SecretsResult<SecretsOutcomes[Name]>> {
  if (!auth) return { ok: false, status: 401, code: 'NOT_SIGNED_IN', error: 'Not signed in' }
  return operations[operation.op](auth, operation)
}

/** Null on any failure: the warnings then go by what this device knows. */
export async function getPasteWarningState(
  auth: CloudAuth,
): Promise<SecretPasteWarningState | null> {
  const result = await requestSecrets(auth, 'GET', '/paste-warnings')
  return result.ok ? normalizePasteWarning(result.data) : null
}

/** Counts a warning, with what the user did about it. Null on any failure. */
export async function postPasteDecision(
  auth: CloudAuth,
  { decision, mute }: { decision: 'send' | 'cancel'; mute?: boolean },
): Promise<SecretPasteWarningState | null> {
  const body = mute ? { decision, mute } : { decision }
  const result = await requestSecrets(auth, 'POST', '/paste-warnings', body)
  return result.ok ? normalizePasteWarning(result.data) : null
}
