import { asText, finiteNumber, type JsonObject } from '@/foundation/values/json-values'
import type { CloudAuth } from '../http/client-headers'
import { normalizeSecretTrust, type SecretImportTrust } from './secret-records'
import { requestSecrets, type SecretsResult, secretsResult } from './secrets-request'

/** Why the server no longer takes the answer to a request of an agent. */
export const SECRET_ERROR_CODES = {
  REQUEST_NOT_FOUND: 'SECRET_REQUEST_NOT_FOUND',
  REQUEST_RESOLVED: 'SECRET_REQUEST_RESOLVED',
  REQUEST_EXPIRED: 'SECRET_REQUEST_EXPIRED',
  VAULT_UNAVAILABLE: 'SECRET_VAULT_UNAVAILABLE',
  IMPORT_NOT_FOUND: 'SECRET_IMPORT_NOT_FOUND',
  IMPORT_RESOLVED: 'SECRET_IMPORT_RESOLVED',
  IMPORT_EXPIRED: 'SECRET_IMPORT_EXPIRED',
  IMPORT_CHANGED: 'SECRET_IMPORT_CHANGED',
} as const

export interface SecretAnswerOutcome {
  /** Under which the secret was saved. */
  name: string
  maskedMessages: number
  /** The agent goes on by itself. */
  turnStarted: boolean
}

export interface SecretImportOutcome extends SecretAnswerOutcome {
  deletedSource: boolean
  trust: SecretImportTrust
}

function readOutcome(answer: JsonObject): SecretAnswerOutcome {
  return {
    name: asText(answer.name) ?? '',
    maskedMessages: finiteNumber(answer.maskedMessages) ?? 0,
    turnStarted: answer.turnStarted === true,
  }
}

/** Gives an agent the secret it asked for. */
export async function submitSecretRequest(
  auth: CloudAuth,
  requestId: string,
  value: string,
): Promise<SecretsResult<SecretAnswerOutcome>> {
  const path = `/requests/${encodeURIComponent(requestId)}`
  return secretsResult(
    await requestSecrets(auth, 'POST', path, { value }),
    'Failed to save',
    readOutcome,
  )
}

/** Lets an agent move a secret from a file into the secure storage. */
export async function postSecretImport(
  auth: CloudAuth,
  importId: string,
  trust: SecretImportTrust = 'once',
): Promise<SecretsResult<SecretImportOutcome>> {
  const path = `/imports/${encodeURIComponent(importId)}`
  const result = await requestSecrets(auth, 'POST', path, { trust })
  return secretsResult(result, 'Failed to import', (answer) => ({
    ...readOutcome(answer),
    deletedSource: answer.deletedSource === true,
    trust: normalizeSecretTrust(answer.trust ?? trust),
  }))
}
