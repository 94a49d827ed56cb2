/*
 * Offers a plain form for writing a message, with the draft kept by the screen's composer and not
 * here. While the selected chat has a reply under way, a stop button joins the send button, which
 * stays usable.
 */
import { useI18n } from '@/foundation/i18n/I18nProvider'
import { useStore } from '@/foundation/store'
import { IconArrowUp } from '@/foundation/widgets/icons'
import type { ChatScreen } from '../screen/chat-screen'

/** A field for text and a button, until the composer is built. */
export function TextComposer({ screen }: { screen: ChatScreen }) {
  const { t } = useI18n()
  const { core, composer, reply, sendMessage } = screen
  // The test is for the key, not its value: an entry for the selected chat means streaming
  // whatever it holds.
  const isStreaming = useStore(
    core.store,
    ({ selectedId, streamingBySession }) => (selectedId ?? '') in streamingBySession,
  )
  return (
    <form
      className="m-text-composer"
      onSubmit={(event) => {
        // The browser would otherwise submit the form itself and reload the page.
        event.preventDefault()
        void sendMessage()
      }}
    >
      <textarea
        className="m-input"
        rows={1}
        value={composer.draft}
        placeholder={t('mobile.composer.placeholder')}
        onChange={(event) => composer.setDraft(event.target.value)}
      />
      {isStreaming && (
        <button
          type="button"
          className="m-icon-button"
          aria-label="Stop generation"
          onClick={() => void reply.stopCurrentChat()}
        >
          <span className="m-stop-mark" />
        </button>
      )}
      <button type="submit" className="m-icon-button" aria-label={t('chat.send')}>
        <IconArrowUp size={20} />
      </button>
    </form>
  )
}
