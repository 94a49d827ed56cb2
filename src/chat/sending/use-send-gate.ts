import { useRef } from 'react'
import { extractAuthFailure } from '@/api/http/http-result'
import type { SessionDetail } from '@/client/chats/session-records'
import { isConnectionFailure } from '@/client/cloud-chat/remote-chat'
import type { SentWords } from '@/client/cloud-turn/failed-sends'
import { CloudChatCancelledError, CloudChatSendFailedError } from '@/client/cloud-turn/sending'
import type { MobileClient } from '@/client/mobile-client'
import { alertUser } from '@/foundation/ask'
import { useI18n } from '@/foundation/i18n/I18nProvider'
import type { Translate } from '@/foundation/i18n/translate'
import { failureText } from '@/foundation/network/failure-text'
import type { MessageImage } from '@/foundation/records/chat-records'
import type { KeptWords } from '@/talk/composer/kept-words'
import type { Composer } from '@/talk/composer/use-composer'
import { accountIdOfUser } from '@/vault/accounts/account-storage-layout'
import type { ChatScreenCore } from '../state/chat-screen-core'
import type { QuoteTarget } from '../state/chat-screen-state'

/** What every message passes, new or edited. */
export interface SendGate {
  /** Tells the user when it does not; nothing has changed then. */
  lets: (message: Passing) => Promise<boolean>
  /**
   * Sees a message into its chat. One that does not get there goes back into the composer, and the
   * user is told why if he does not know.
   */
  seeOff: (message: Leaving, deliver: () => Promise<unknown>) => Promise<void>
}

interface Passing {
  text: string
  images: MessageImage[]
  /** Of an edited message; else the composer's. */
  modelId?: string
}

interface Leaving {
  /** For whoever reads the console. */
  action: 'sendMessage' | 'submitEditMessage'
  /** Kept until the saved chat holds them. Without a chat when it could not be made. */
  words: SentWords
  images: MessageImage[]
  quote?: QuoteTarget | null
  /** Instead of giving it back into the composer. */
  takeBack?: () => void
}

/** Where a message belongs that follows these. What never reached the server has no lasting place. */
export const placeAfter = ({ id, messages }: Pick<SessionDetail, 'id' | 'messages'>) => ({
  sessionId: id,
  afterId: messages.findLast(({ clientDelivery }) => !clientDelivery)?.id,
})

/**
 * Tells why the server refused a message that was written during a reply: it stands in the chat as
 * failed, but below a text that is still growing. A line that was lost needs no words, and an old
 * sign-in has a dialog.
 */
export async function tellRefusal(
  client: Pick<MobileClient, 'isSessionTurnActive'>,
  t: Translate,
  sessionId: string | undefined,
  { cause }: CloudChatSendFailedError,
): Promise<void> {
  if (!sessionId || !client.isSessionTurnActive(sessionId)) return
  if (!cause || isConnectionFailure(cause) || extractAuthFailure(cause)) return
  await alertUser(failureText(t, cause))
}

export function useSendGate(
  core: ChatScreenCore,
  composer: Composer,
  keptWords: KeptWords,
  confirmSecretPaste: (text: string) => Promise<boolean>,
): SendGate {
  const { t } = useI18n()
  const isChecking = useRef(false)

  function letsImages(count: number, modelId?: string): boolean {
    if (count === 0) return true
    if (!composer.checkVisionSupport(modelId)) return false
    const max = core.client.getChatMaxImages()
    if (count > max) composer.showToast(t('chat.images_too_many', { max }))
    return count <= max
  }

  const signedInAccount = () => accountIdOfUser(core.client.getAuthStateSync().user)

  async function tellFailure(
    action: Leaving['action'],
    error: unknown,
    sessionId: string | undefined,
  ): Promise<void> {
    const { name, message, stack } = error instanceof Error ? error : new Error(String(error))
    console.error(`[Chat] ${action} failed:`, { name, message, stack, online: navigator.onLine })
    if (sessionId && !core.isViewingSession(sessionId)) {
      core.setSessionAttention(sessionId, 'error')
    }
    // A dialog asks the user to sign in again.
    if (extractAuthFailure(error) || composer.handleTooManyImagesError(error)) return
    await alertUser(failureText(t, error))
  }

  async function takeBack(
    { action, words, images, quote, takeBack }: Leaving,
    error: unknown,
    account: string | null,
  ): Promise<void> {
    const { text, sentAt, sessionId } = words
    const isStopped = error instanceof CloudChatCancelledError
    // The user has deleted the chat with the message, or signed out.
    const chat = sessionId ? core.client.getSessionSync(sessionId) : null
    // An earlier one that failed may say the same, as pictures without words do.
    const isKept = chat?.messages.some(
      ({ role, clientDelivery, content, createdAt }) =>
        role === 'user' && clientDelivery && content.trim() === text && createdAt >= sentAt,
    )
    const isGone = isStopped && sessionId && (!chat || isKept)
    if (isGone && signedInAccount() !== account) keptWords.leaveOver(words)
    else if (isGone) keptWords.forget(words)
    else if (takeBack) takeBack()
    else {
      composer.store.set({ mode: 'edit' })
      keptWords.giveBack(text, images, words)
    }
    if (quote && !isGone) core.store.set({ quote })
    if (!isStopped) await tellFailure(action, error, sessionId)
  }

  return {
    async lets({ text, images, modelId }) {
      // A second tap while the first one's text is being looked at must not send it twice.
      if (isChecking.current || !letsImages(images.length, modelId)) return false
      isChecking.current = true
      try {
        return !text || (await confirmSecretPaste(text))
      } finally {
        isChecking.current = false
      }
    },

    async seeOff(message, deliver) {
      const account = signedInAccount()
      let failure: CloudChatSendFailedError | undefined
      try {
        await deliver()
      } catch (error) {
        // A failed message stands in the chat, to be sent again.
        if (!(error instanceof CloudChatSendFailedError)) return takeBack(message, error, account)
        failure = error
      }
      const { words } = message
      await core.client.whenChatsSaved()
      keptWords.forget(words)
      if (failure) await tellRefusal(core.client, t, words.sessionId, failure)
    },
  }
}
