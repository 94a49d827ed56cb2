/** The user stopped the message before it was on its way, or left the chat or the account. */
export class CloudChatCancelledError extends Error {
  override readonly name = 'CloudChatCancelledError'

  constructor() {
    super('Cloud chat send cancelled')
  }
}

/** The message stays in the chat, marked as failed. `cause` is the failure itself. */
export class CloudChatSendFailedError extends Error {
  override readonly name = 'CloudChatSendFailedError'
}
