/** Where the messages will be, while they are being fetched. */
export const ChatSkeleton = () => (
  <div className="m-chat-skeleton" aria-busy="true" aria-live="polite">
    <div aria-hidden="true" className="m-skeleton-bubble" />
    <div aria-hidden="true" className="m-skeleton-reply">
      <span className="is-short" />
      <span />
      <span />
      <span />
      <span className="is-middle" />
    </div>
  </div>
)
