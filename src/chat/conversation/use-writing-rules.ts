import { useI18n } from '@/foundation/i18n/I18nProvider'
import { useStore } from '@/foundation/state/store'
import { isFreeChat } from '@/talk/message/display-rules'
import type { ChatScreenCore } from '../state/chat-screen-core'
import { shownChat } from '../state/chat-screen-state'

interface WritingRules {
  /** A reply is being written. */
  isRunning: boolean
  /** The user may write on meanwhile. */
  isFree: boolean
  /** In the empty field. */
  placeholder: string
  /** In place of the closed field while a reply is being written. */
  runningHint: string | null
}

/** What the open chat lets the user write now. */
export function useWritingRules({ client, store }: ChatScreenCore): WritingRules {
  const { t } = useI18n()
  const isRunning = useStore(
    store,
    ({ selectedId, streamingBySession }) => (selectedId ?? '') in streamingBySession,
  )
  const settings = useStore(client.chatSettings, (chosen) => chosen)
  const isFree = useStore(store, (state) => isFreeChat(shownChat(state), settings))
  const isCloud = useStore(store, (state) => shownChat(state)?.cloudChat === true)

  const typeAheadHint = t(isCloud ? 'mobile.chat.cloud_type_ahead' : 'chat.free_chat_compose_hint')
  const runningHint = isFree ? typeAheadHint : t('chat.half_duplex_compose_hint')
  return {
    isRunning,
    isFree,
    placeholder: isRunning && isFree ? typeAheadHint : t('mobile.composer.placeholder'),
    runningHint: isRunning ? runningHint : null,
  }
}
