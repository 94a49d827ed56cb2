import {
  asPlainObject,
  asText,
  finiteNumber,
  isRecord,
  oneOf,
} from '@/foundation/values/json-values'
import { idText, listOf, orElse, recordReader, timeText } from '@/foundation/values/record-reader'

/** How a secret came to be saved. */
export interface SecretOrigin {
  /** Any other value than the first three means the settings. */
  via: 'import' | 'login' | 'chat' | (string & {})
  at: string
  importDisk?: 'vm' | 'workspace'
  importPath?: string
  loginHost?: string
  sessionTitle?: string
}

/** A key or password that agents know by name; its value never leaves the server. */
export interface CloudSecret {
  id: string
  name: string
  label?: string
  description?: string
  origin?: SecretOrigin
  lastUsedAt?: string
}

export type SecretLeakStatus = 'open' | 'rotated' | 'dismissed'

export interface SecretFinding {
  ruleId: string
  label: string
  /** The end of the value, enough to recognise it. */
  hint: string
  /** Names an account or key pair, but is no secret by itself. */
  identifier: boolean
}

/** A secret that stood in a chat message. */
export interface SecretLeak {
  id: string
  /** Secured: saved here since, but not yet replaced at its provider. */
  status: SecretLeakStatus | 'secured'
  findings: SecretFinding[]
  /** Where the secret can be replaced, if the provider has such a page. */
  rotationUrls?: string[]
  createdAt: string
  source: 'interactive' | 'non_interactive'
  userConfirmed: boolean
  securedSecretName?: string
}

/** How often the user was warned before sending a secret, on all devices together. */
export interface SecretPasteWarningState {
  count: number
  muted: boolean
  /** From so many warnings on, the user may switch them off. */
  muteOfferAfter: number
}

export interface SecretsOverview {
  vaultAvailable: boolean
  secrets: CloudSecret[]
  leaks: SecretLeak[]
  pasteWarning: SecretPasteWarningState
  importAutoApprove: boolean
}

export const readSecret = recordReader<CloudSecret>(
  { id: idText, name: orElse(asText, '') },
  {
    label: asText,
    description: asText,
    origin: recordReader<SecretOrigin>(
      { via: orElse(asText, ''), at: orElse(timeText, '') },
      {
        importDisk: (value) => oneOf(value, ['vm', 'workspace']),
        importPath: asText,
        loginHost: asText,
        sessionTitle: asText,
      },
    ),
    lastUsedAt: timeText,
  },
)

export const readSecretLeak = recordReader<SecretLeak>(
  {
    id: idText,
    status: (value) => oneOf(value, ['rotated', 'dismissed', 'secured']) ?? 'open',
    findings: orElse(
      listOf(
        recordReader<SecretFinding>(
          {
            ruleId: orElse(asText, ''),
            label: orElse(asText, ''),
            hint: orElse(asText, ''),
            identifier: (value) => value === true,
          },
          {},
        ),
      ),
      [],
    ),
    createdAt: orElse(timeText, ''),
    source: (value) => oneOf(value, ['non_interactive']) ?? 'interactive',
    userConfirmed: (value) => value === true,
  },
  { rotationUrls: listOf(asText), securedSecretName: asText },
)

export function normalizeSecretsOverview(value: unknown): SecretsOverview {
  const answer = asPlainObject(value) ?? {}
  return {
    vaultAvailable: answer.vaultAvailable !== false,
    secrets: listOf(readSecret)(answer.secrets) ?? [],
    leaks: listOf(readSecretLeak)(answer.leaks) ?? [],
    pasteWarning: normalizePasteWarning(asPlainObject(answer.pasteWarning) ?? {}),
    importAutoApprove: answer.importAutoApprove === true,
  }
}

export function normalizePasteWarning(value: object): SecretPasteWarningState
export function normalizePasteWarning(value: unknown): SecretPasteWarningState | null
export function normalizePasteWarning(value: unknown): SecretPasteWarningState | null {
  if (!isRecord(value)) return null
  return {
    count: finiteNumber(value.count) ?? 0,
    muted: value.muted === true,
    muteOfferAfter: finiteNumber(value.muteOfferAfter) ?? 3,
  }
}

/** Whether later imports ask again: each time, not in this chat, or never. */
export type SecretImportTrust = 'once' | 'session' | 'always'

export function normalizeSecretTrust(value: unknown): SecretImportTrust {
  return value === 'session' || value === 'always' ? value : 'once'
}
