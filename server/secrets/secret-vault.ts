import { randomUUID } from 'node:crypto'
import type { CloudSecret, SecretLeak, SecretOrigin } from '@/api/secrets/secret-records'
import type { ChatMessage } from '@/foundation/records/chat-records'
import { asText, nonEmptyTrimmed } from '@/foundation/values/json-values'
import { ApiError } from '../core/api-error'
import type { ServerCore } from '../core/server-core'
import type { StateRecord } from '../core/state/state-folder'
import { SecretCipher } from './secret-cipher'

const MAX_SECRETS = 100

/** Shorter values would blot out innocent words too. */
const MIN_MASKED_LETTERS = 8
const MASK = '••••••••'

interface StoredSecret extends CloudSecret {
  sealedValue: string
}

interface SecretsRecord {
  secrets: StoredSecret[]
  leaks: SecretLeak[]
  warnings: { count: number; muted: boolean }
  importAutoApprove: boolean
  /** Chats whose files may become secrets without a question. */
  trustedChats: string[]
}

interface SecretFields {
  name?: unknown
  label?: unknown
  description?: unknown
  value?: unknown
}

export interface SavedSecret {
  secret: CloudSecret
  /** In how many messages the value stood; it is blotted out there. */
  maskedMessages: number
}

/** Keys and passwords that the user's agents know by name. */
export class SecretVault {
  private readonly cipher: SecretCipher

  constructor(private readonly core: Pick<ServerCore, 'state' | 'chats'>) {
    this.cipher = new SecretCipher(core.state)
  }

  recordOf(accountId: string): StateRecord<SecretsRecord> {
    return this.core.state.record<SecretsRecord>(`${accountId}/secrets`, () => ({
      secrets: [],
      leaks: [],
      warnings: { count: 0, muted: false },
      importAutoApprove: false,
      trustedChats: [],
    }))
  }

  list(accountId: string): CloudSecret[] {
    return this.recordOf(accountId).value.secrets.map(withoutValue)
  }

  /** For the server's own requests in the user's name; no answer may hold it. */
  valueOf(accountId: string, name: string): string | undefined {
    const { secrets } = this.recordOf(accountId).value
    const secret = secrets.find((known) => known.name === name)
    return secret && this.cipher.open(secret.sealedValue)
  }

  create(accountId: string, fields: SecretFields, origin: SecretOrigin): SavedSecret {
    const { secrets } = this.recordOf(accountId).value
    if (secrets.length >= MAX_SECRETS) {
      throw new ApiError(409, `You can keep ${MAX_SECRETS} secrets`, 'SECRET_LIMIT')
    }
    const name = this.freeName(accountId, fields.name)
    const value = asText(fields.value)
    if (!value?.trim()) throw new ApiError(400, 'A secret needs a value')
    const secret: StoredSecret = {
      id: randomUUID(),
      name,
      label: nonEmptyTrimmed(fields.label),
      description: nonEmptyTrimmed(fields.description),
      origin,
      sealedValue: '',
    }
    secrets.push(secret)
    return this.keep(accountId, secret, value)
  }

  /** Members that are not given stay; an empty label or description is removed. */
  update(accountId: string, id: string, fields: SecretFields, origin: SecretOrigin): SavedSecret {
    const secret = this.find(accountId, id)
    const value = asText(fields.value)
    if (fields.name !== undefined) secret.name = this.freeName(accountId, fields.name, secret)
    if (fields.label !== undefined) secret.label = nonEmptyTrimmed(fields.label)
    if (fields.description !== undefined) {
      secret.description = nonEmptyTrimmed(fields.description)
    }
    if (!value?.trim()) return this.keep(accountId, secret)
    secret.origin = origin
    return this.keep(accountId, secret, value)
  }

  /** Saves what an agent asked for, in place of a secret that had the name before. */
  put(accountId: string, fields: SecretFields, origin: SecretOrigin): SavedSecret {
    const { secrets } = this.recordOf(accountId).value
    const known = secrets.find(({ name }) => name === fields.name)
    return known
      ? this.update(accountId, known.id, fields, origin)
      : this.create(accountId, fields, origin)
  }

  remove(accountId: string, id: string): void {
    const record = this.recordOf(accountId)
    const secret = this.find(accountId, id)
    record.value.secrets.splice(record.value.secrets.indexOf(secret), 1)
    record.save()
  }

  private keep(accountId: string, secret: StoredSecret, value?: string): SavedSecret {
    if (value !== undefined) secret.sealedValue = this.cipher.seal(value)
    this.recordOf(accountId).save()
    const maskedMessages = value === undefined ? 0 : this.maskInChats(accountId, value.trim())
    return { secret: withoutValue(secret), maskedMessages }
  }

  private maskInChats(accountId: string, value: string): number {
    if (value.length < MIN_MASKED_LETTERS) return 0
    const { chats } = this.core
    let masked = 0
    for (const chat of chats.all(accountId)) {
      const telling = chat.messages.filter((message) => maskIn(message, value))
      const title = maskedTitle(chat.title, value)
      if (telling.length === 0 && title === chat.title) continue
      chat.title = title
      chats.changed(chat, ...telling)
      chats.announce({ chat, reason: 'secret-masked' })
      masked += telling.length
    }
    return masked
  }

  private find(accountId: string, id: string): StoredSecret {
    const secret = this.recordOf(accountId).value.secrets.find((known) => known.id === id)
    if (secret) return secret
    throw new ApiError(404, 'There is no such secret', 'SECRET_NOT_FOUND')
  }

  private freeName(accountId: string, wanted: unknown, owner?: StoredSecret): string {
    const name = secretName(wanted)
    const { secrets } = this.recordOf(accountId).value
    if (secrets.some((secret) => secret !== owner && secret.name === name)) {
      throw new ApiError(409, `There is already a secret named ${name}`, 'SECRET_NAME_TAKEN')
    }
    return name
  }
}

/** A title made of a message's first words may end in the middle of the value. */
function maskedTitle(title: string, value: string): string {
  const masked = title.replaceAll(value, MASK)
  const text = masked.replace(/…$/, '')
  for (let length = value.length - 1; length >= MIN_MASKED_LETTERS; length -= 1) {
    if (text.endsWith(value.slice(0, length))) return text.slice(0, -length) + MASK
  }
  return masked
}

/** Says whether the value was in what the user wrote or answered, or the agent said. */
function maskIn(message: ChatMessage, value: string): boolean {
  const { content, interactions = [] } = message
  const answers = interactions.flatMap((interaction) => interaction.answers ?? [])
  const telling = answers.filter(({ otherText }) => otherText?.includes(value))
  for (const answer of telling) answer.otherText = answer.otherText?.replaceAll(value, MASK)
  message.content = content.replaceAll(value, MASK)
  return telling.length > 0 || message.content !== content
}

/** Code finds a secret in the environment variable of its name. */
export function secretName(wanted: unknown): string {
  const name = nonEmptyTrimmed(wanted)?.toUpperCase() ?? ''
  if (/^[A-Z_][A-Z0-9_]*$/.test(name)) return name
  throw new ApiError(400, 'A name has letters, digits and "_" only, such as OPENAI_API_KEY')
}

function withoutValue({ sealedValue: _, ...secret }: StoredSecret): CloudSecret {
  return secret
}
