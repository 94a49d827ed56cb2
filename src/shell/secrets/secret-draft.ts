import type { SecretInput } from '@/api/secrets/cloud-secrets'
import type { CloudSecret } from '@/api/secrets/secret-records'

/** What the form holds while a secret is typed in. */
export type SecretDraft = Required<SecretInput>

export const EMPTY_SECRET_DRAFT: SecretDraft = { name: '', label: '', description: '', value: '' }

export const secretDraftFrom = ({ name, label, description }: CloudSecret): SecretDraft => ({
  name,
  label: label ?? '',
  description: description ?? '',
  value: '',
})

export const newSecretInput = ({ name, label, description, value }: SecretDraft): SecretInput => ({
  name: name.toUpperCase(),
  ...(label && { label }),
  ...(description && { description }),
  value,
})

/** Emptied texts are sent, which clears them; an empty value keeps the old one. */
export function changedSecretInput(secret: CloudSecret, draft: SecretDraft): SecretInput {
  const { name, label, description, value } = draft
  return {
    ...(name !== secret.name && { name: name.toUpperCase() }),
    label,
    description,
    ...(value.trim() && { value }),
  }
}
