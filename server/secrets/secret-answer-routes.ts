import type { Context } from 'hono'
import { SECRET_ERROR_CODES } from '@/api/secrets/secret-answers'
import { normalizeSecretTrust } from '@/api/secrets/secret-records'
import { effectiveInteractionStatus } from '@/foundation/records/chat-interactions'
import type { ChatInteraction } from '@/foundation/records/chat-records'
import type { Account } from '../account/accounts'
import type { Chat, StoredMessage } from '../chats/record'
import { ApiError } from '../core/api-error'
import { inUserLanguage } from '../core/pages/language'
import { readBody, requiredText } from '../core/request-body'
import type { ServerCore } from '../core/server-core'
import { importSecretFile, rememberTrust } from './secret-imports'
import type { SecretVault } from './secret-vault'

interface Card {
  chat: Chat
  message: StoredMessage
  interaction: ChatInteraction
}

/** What the user does with the cards by which agents ask for secrets. */
export function registerSecretAnswers(core: ServerCore, vault: SecretVault): void {
  const { signedIn, chats, questions, turns } = core

  function openCard(account: Account, id: string, kind: 'secret' | 'secret-import'): Card {
    const [notFound, resolved, expired] =
      kind === 'secret'
        ? (['REQUEST_NOT_FOUND', 'REQUEST_RESOLVED', 'REQUEST_EXPIRED'] as const)
        : (['IMPORT_NOT_FOUND', 'IMPORT_RESOLVED', 'IMPORT_EXPIRED'] as const)
    const card = findCard(account, id)
    if (card?.interaction.kind !== kind) {
      throw new ApiError(404, 'There is no such request', SECRET_ERROR_CODES[notFound])
    }
    const status = effectiveInteractionStatus(card.interaction)
    if (status === 'pending') return card
    throw status === 'expired'
      ? new ApiError(410, 'This request has expired', SECRET_ERROR_CODES[expired])
      : new ApiError(409, 'This request was already handled', SECRET_ERROR_CODES[resolved])
  }

  function findCard(account: Account, id: string): Card | undefined {
    for (const chat of chats.all(account.id)) {
      for (const message of chat.messages) {
        const interaction = message.interactions?.find((candidate) => candidate.id === id)
        if (interaction) return { chat, message, interaction }
      }
    }
    return undefined
  }

  /** A secret of that name may have been saved since the card was posted, which says nothing of it. */
  function requireWarning(
    c: Context,
    account: Account,
    { chat, message, interaction }: Card,
  ): void {
    const member = interaction.secretImport ? 'secretImport' : 'secret'
    const wanted = interaction[member]
    const isSaved = vault.list(account.id).some(({ name }) => name === wanted?.name)
    if (!wanted || wanted.replaces || !isSaved) return
    questions.keep(chat, message, { ...interaction, [member]: { ...wanted, replaces: true } })
    const warning = inUserLanguage(
      c,
      `There is a ${wanted.name} by now. Saving replaces it.`,
      `现在已有 ${wanted.name}，保存后会替换它。`,
    )
    throw new ApiError(409, warning)
  }

  /** Closes the card and has the agent go on. */
  function settle(
    c: Context,
    account: Account,
    { chat, message, interaction }: Card,
    name: string,
  ) {
    const answeredAt = new Date().toISOString()
    questions.keep(chat, message, { ...interaction, status: 'answered', answeredAt })
    const content = inUserLanguage(
      c,
      `I saved ${name} in the secure storage.`,
      `我已把 ${name} 存入安全存储。`,
    )
    const note = chats.add(chat, { role: 'user', content, origin: 'secret-saved' })
    chat.unanswered.push(note.id)
    turns.answerNext(account, chat)
    return { name, turnStarted: !chat.unanswered.includes(note.id) }
  }

  signedIn.post('/api/client/secrets/requests/:id', async (c) => {
    const { account } = c.var
    const card = openCard(account, c.req.param('id'), 'secret')
    const value = requiredText(await readBody(c), 'value')
    requireWarning(c, account, card)
    const origin = { via: 'chat', at: new Date().toISOString(), sessionTitle: card.chat.title }
    const fields = { ...card.interaction.secret, value }
    const { secret, maskedMessages } = vault.put(account.id, fields, origin)
    return c.json({ ...settle(c, account, card, secret.name), maskedMessages })
  })

  signedIn.post('/api/client/secrets/imports/:id', async (c) => {
    const { account } = c.var
    const card = openCard(account, c.req.param('id'), 'secret-import')
    const trust = normalizeSecretTrust((await readBody(c)).trust)
    if (!card.interaction.secretImport) throw new Error('An import without a file')
    requireWarning(c, account, card)
    const { secret, maskedMessages, deletedSource } = importSecretFile(
      core,
      vault,
      card.chat,
      card.interaction.secretImport,
    )
    rememberTrust(vault, card.chat, trust)
    const answer = settle(c, account, card, secret.name)
    return c.json({ ...answer, maskedMessages, deletedSource, trust })
  })
}
