import { useI18n } from '@/foundation/i18n/I18nProvider'
import { useStore } from '@/foundation/store'
import type { ChatScreen } from '../screen/chat-screen'

export function ChatHomePage({ screen }: { screen: ChatScreen }) {
  const { t } = useI18n()
  const { core, shell } = screen
  const running = useStore(core.store, (state) => state.streamingBySession)
  const attention = useStore(core.store, (state) => state.attention)
  const open = (sessionId: string | null) => {
    core.select(sessionId)
    core.setInChat(true)
  }
  return (
    <div className="m-chat-home">
      <button type="button" className="m-button" onClick={() => open(null)}>
        {t('chat.new')}
      </button>
      <ul>
        {shell.bootstrap?.sessions.map(({ id, title }) => (
          <li key={id}>
            <button type="button" className="m-button" onClick={() => open(id)}>
              {title || t('chat.untitled')} {id in running ? '…' : attention[id]}
            </button>
          </li>
        ))}
      </ul>
    </div>
  )
}
