import type { ReactNode } from 'react'
import { ChatMarkdown } from '@/talk/markdown/ChatMarkdown'
import { COMPUTER_TEXTS } from '../computer-texts'
import { mayTakeBack, type OutgoingTurn } from '../sending/outbox'
import type { Sending } from '../sending/sending'

interface QueuedMessageProps {
  turn: OutgoingTurn
  sending: Sending
  userAvatar: ReactNode
}

/** What the user has written and the computer has not taken: on its way, or waiting for its turn. */
export function QueuedMessage({ turn, sending, userAvatar }: QueuedMessageProps) {
  const { content, pickedImages, note, continueAssistantMessageId } = turn
  return (
    <div className="m-message is-user m-queued">
      <div className="m-message-avatar">{userAvatar}</div>
      <div className="m-message-content">
        {pickedImages.length > 0 && (
          <ul className="m-picked-images">
            {pickedImages.map(({ localId, previewUrl, fileName }) => (
              <li key={localId}>
                <img src={previewUrl} alt={fileName || COMPUTER_TEXTS.attachment} />
              </li>
            ))}
          </ul>
        )}
        {content && (
          <div className="m-message-bubble">
            <ChatMarkdown content={content} />
          </div>
        )}
        {note ? (
          <p role="status" className="m-queued-note">
            {note}
          </p>
        ) : (
          <span className="m-sending" />
        )}
        {mayTakeBack(turn) && (
          <div className="m-queued-actions">
            <button
              type="button"
              className="m-button is-small is-quiet"
              onClick={() => sending.cancelQueued(turn)}
            >
              {COMPUTER_TEXTS.cancel}
            </button>
            {!continueAssistantMessageId && (
              <button
                type="button"
                className="m-button is-small is-quiet"
                onClick={() => sending.editQueued(turn)}
              >
                {COMPUTER_TEXTS.edit}
              </button>
            )}
          </div>
        )}
      </div>
    </div>
  )
}
