import { useState } from 'react'
import type { SecretImportTrust } from '@/api/secrets/secret-records'
import { useI18n } from '@/foundation/i18n/I18nProvider'
import { failureText } from '@/foundation/network/failure-text'
import { ASK_USER_ERROR_CODES } from '@/foundation/records/ask-user-questions'
import type { AskUserAnswer, ChatInteraction } from '@/foundation/records/chat-records'
import { AskInteraction } from './AskInteraction'
import { SecretImportCard } from './SecretImportCard'
import { SecretInputCard } from './SecretInputCard'
import type { SecretResult } from './secret-answers'

type InteractionResponse = { answers: AskUserAnswer[] } | { cancelled: true }

interface MessageInteractionsProps {
  interactions: ChatInteraction[]
  /** When the user last wrote something, in milliseconds. */
  latestUserReplyAt?: number
  onRespond?: (
    interaction: ChatInteraction,
    response: InteractionResponse,
  ) => Promise<{ ok?: boolean; code?: string; error?: string }>
  onSaveSecret?: (interaction: ChatInteraction, value: string) => Promise<SecretResult>
  onConfirmSecretImport?: (
    interaction: ChatInteraction,
    trust: SecretImportTrust,
  ) => Promise<SecretResult>
}

const isShown = ({ kind, questions, secret, secretImport }: ChatInteraction) =>
  kind === 'ask' ? questions.length > 0 : Boolean(kind === 'secret' ? secret : secretImport)

/** What an agent asks with a message: questions, and secrets to type or to import. */
export function MessageInteractions({
  interactions,
  latestUserReplyAt = 0,
  onRespond,
  onSaveSecret,
  onConfirmSecretImport,
}: MessageInteractionsProps) {
  const { t } = useI18n()
  const [answeringId, setAnsweringId] = useState<string | null>(null)
  const [notes, setNotes] = useState<Record<string, string>>({})

  const shown = interactions.filter(isShown)
  if (shown.length === 0) return null

  const noteOf = ({ code, error = '' }: { code?: string; error?: string }) => {
    if (code === ASK_USER_ERROR_CODES.ALREADY_RESOLVED) return t('ask_user.error_resolved')
    return code === ASK_USER_ERROR_CODES.EXPIRED
      ? t('ask_user.error_expired')
      : failureText(t, error)
  }

  const respond = async (interaction: ChatInteraction, response: InteractionResponse) => {
    if (!onRespond || answeringId) return
    const note = (text: string) => setNotes((others) => ({ ...others, [interaction.id]: text }))
    setAnsweringId(interaction.id)
    note('')
    try {
      const result = await onRespond(interaction, response)
      if (result.ok === false) note(noteOf(result))
    } catch (error) {
      note(failureText(t, error))
    }
    setAnsweringId(null)
  }

  return (
    <div className="m-interactions">
      {shown.map((interaction) => {
        const card = {
          interaction,
          busy: answeringId === interaction.id,
          footerNote: notes[interaction.id],
          onCancel: onRespond && (() => void respond(interaction, { cancelled: true })),
        }
        if (interaction.kind === 'secret') {
          const onSave = onSaveSecret && ((value: string) => onSaveSecret(interaction, value))
          return <SecretInputCard key={interaction.id} {...card} onSave={onSave} />
        }
        if (interaction.kind === 'secret-import') {
          const onConfirm =
            onConfirmSecretImport &&
            ((trust: SecretImportTrust) => onConfirmSecretImport(interaction, trust))
          return <SecretImportCard key={interaction.id} {...card} onConfirm={onConfirm} />
        }
        return (
          <AskInteraction
            key={interaction.id}
            {...card}
            latestUserReplyAt={latestUserReplyAt}
            onAnswer={(answers) => void respond(interaction, { answers })}
          />
        )
      })}
    </div>
  )
}
