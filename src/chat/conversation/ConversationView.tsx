import { useI18n } from '@/foundation/i18n/I18nProvider'
import { useStore } from '@/foundation/store'
import type { ChatScreen } from '../screen/chat-screen'
import { shownChat } from '../screen/chat-screen-core'
import { continuableReply } from '../screen/use-reply-control'

export function ConversationView({ screen }: { screen: ChatScreen }) {
  const { t } = useI18n()
  const { core, composer, editing, reply, sendMessage } = screen
  const state = useStore(core.store, (state) => state)
  const chat = shownChat(state)
  const isRunning = Boolean(chat && chat.id in state.streamingBySession)
  const notice = chat && !isRunning && state.chatErrorBySession[chat.id]
  return (
    <div className="m-conversation">
      <ul>
        {chat?.messages.map((message) => (
          <li key={message.id} style={{ whiteSpace: 'pre-wrap' }}>
            <b>{message.role}:</b> {message.content}
            {message.toolExecutions?.map((tool) => (
              <p key={tool.id}>
                {tool.toolName} {tool.status}
              </p>
            ))}
            {message.role === 'user' && !isRunning && (
              <button type="button" onClick={() => editing.startEdit(message)}>
                edit
              </button>
            )}
          </li>
        ))}
      </ul>
      {state.load.status !== 'idle' && <p>{state.load.status}</p>}
      {notice && <p role="alert">{notice.error}</p>}
      {continuableReply(state) && (
        <button type="button" onClick={reply.continueReply}>
          {t('chat.continue')}
        </button>
      )}
      {state.edit ? (
        <>
          <textarea
            value={state.edit.text}
            onChange={(event) => editing.changeEdit({ text: event.target.value })}
          />
          <button type="button" onClick={editing.submitEditMessage}>
            {t('chat.send')}
          </button>
        </>
      ) : (
        <>
          <textarea
            value={composer.draft}
            onChange={(event) => composer.setDraft(event.target.value)}
          />
          <button type="button" onClick={() => void sendMessage()}>
            {t('chat.send')}
          </button>
        </>
      )}
      {isRunning && (
        <button type="button" onClick={reply.stopCurrentChat}>
          stop
        </button>
      )}
    </div>
  )
}
