import { useRef } from 'react'
import { extractAuthFailure } from '@/api/http/http-result'
import { CloudChatCancelledError, CloudChatSendFailedError } from '@/client/cloud-turn/sending'
import { tell } from '@/foundation/ask'
import { useI18n } from '@/foundation/i18n/I18nProvider'
import { failureText } from '@/foundation/network/failure-text'
import type { MessageImage } from '@/foundation/records/chat-records'
import type { Composer } from '@/talk/composer/use-composer'
import type { ChatScreenCore } from '../state/chat-screen-core'
import type { QuoteTarget } from '../state/chat-screen-state'

/** What every message passes, new or edited. */
export interface SendGate {
  /** Tells the user when it does not; nothing has changed then. */
  lets: (message: { text: string; images: MessageImage[] }, modelId?: string) => Promise<boolean>
  /**
   * Puts a message that did not go out back into the composer, and tells why if the user does not
   * know. The chat is none when it could not be made.
   */
  takeBack: (message: TakenBack, error: unknown, sessionId: string | null) => Promise<void>
}

interface TakenBack {
  /** For whoever reads the console. */
  action: 'sendMessage' | 'submitEditMessage'
  text: string
  images: MessageImage[]
  quote?: QuoteTarget | null
}

export function useSendGate(
  core: ChatScreenCore,
  composer: Composer,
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

  async function tellFailure(
    action: TakenBack['action'],
    error: unknown,
    sessionId: string | null,
  ): Promise<void> {
    const { name, message, stack } = error instanceof Error ? error : new Error(String(error))
    console.error(`[Chat] ${action} failed:`, { name, message, stack, online: navigator.onLine })
    if (sessionId && !core.isViewingSession(sessionId)) {
      core.setSessionAttention(sessionId, 'error')
    }
    // A dialog asks the user to sign in again.
    if (extractAuthFailure(error) || composer.handleTooManyImagesError(error)) return
    await tell(failureText(t, error))
  }

  return {
    async lets({ text, images }, modelId) {
      // A second tap while the first one's text is being looked at must not send it twice.
      if (isChecking.current || !letsImages(images.length, modelId)) return false
      isChecking.current = true
      try {
        return !text || (await confirmSecretPaste(text))
      } finally {
        isChecking.current = false
      }
    },

    async takeBack({ action, text, images, quote }, error, sessionId) {
      // The failed message stands in the chat, to be sent again.
      if (error instanceof CloudChatSendFailedError) return
      const isStopped = error instanceof CloudChatCancelledError
      // The chat was deleted with the message, or the user has signed out.
      if (isStopped && sessionId && !core.client.getSessionSync(sessionId)) return
      composer.putBack(text, images)
      if (quote) core.store.set({ quote })
      if (!isStopped) await tellFailure(action, error, sessionId)
    },
  }
}
