import type { MiniprogSecretSlot } from '@/miniprog/service/records'
import type { SecretVault } from '../../secrets/secret-vault'
import { type SecretNeed, textIn } from './program-manifest'
import type { Program } from './program-store'

export type SecretSlot = Pick<SecretNeed, 'name'>

/** Which of the account's secrets fills each slot of a program: the one of its name, or a chosen one. */
export class ProgramSecrets {
  constructor(private readonly vault: SecretVault) {}

  names(accountId: string): string[] {
    return this.vault.list(accountId).map(({ name }) => name)
  }

  isSet(accountId: string, program: Program, slot: SecretNeed): boolean {
    return this.names(accountId).includes(sourceOf(program, slot))
  }

  valueOf(accountId: string, program: Program, slot: SecretSlot): string | undefined {
    return this.vault.valueOf(accountId, sourceOf(program, slot))
  }

  slotsOf(accountId: string, program: Program, language: 'en' | 'zh'): MiniprogSecretSlot[] {
    return program.manifest.secrets.map((slot) => ({
      name: slot.name,
      label: textIn(language, slot.label) || undefined,
      reason: textIn(language, slot.reason) || undefined,
      set: this.isSet(accountId, program, slot),
      source: sourceOf(program, slot),
      login: slot.login && { host: slot.login.host },
    }))
  }
}

const sourceOf = ({ record }: Program, { name }: SecretSlot) => record.secretBindings[name] ?? name
