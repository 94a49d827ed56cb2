/*
 * Holds whether the dialog for making an orbel is open, and leads from the finished dialog to the
 * new chat.
 */
import { useState } from 'react'
import { tell } from '@/foundation/ask'
import { useI18n } from '@/foundation/i18n/I18nProvider'
import { showSession } from '../session-list/show-session'
import type { ChatScreenCore } from '../state/chat-screen-core'

/** The dialog in which the user makes an orbel. */
export interface OrbelCreator {
  isOpen: boolean
  open: () => void
  close: () => void
  /** Closes it, and shows the new orbel's home chat. */
  finish: (sessionId: string) => Promise<void>
}

export function useOrbelCreator(core: ChatScreenCore): OrbelCreator {
  const { t } = useI18n()
  const { client } = core
  const [isOpen, setIsOpen] = useState(false)
  return {
    isOpen,
    open() {
      // An empty list is enough to open the dialog; only a list that is not there yet brings the
      // message instead.
      if (client.sessionList.get().sessions) setIsOpen(true)
      else void tell(t('orbels.cloud.unavailable'))
    },
    close: () => setIsOpen(false),
    async finish(sessionId) {
      setIsOpen(false)
      // A failed lookup becomes null: the dialog stays closed and the current chat stays on
      // screen.
      const chat = await client.getSession(sessionId).catch(() => null)
      if (chat) showSession(core, chat)
    },
  }
}
