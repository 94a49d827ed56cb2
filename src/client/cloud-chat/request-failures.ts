import { CloudChatApiError } from '@/api/chat/cloud-chat-records'
import { errorText } from '@/foundation/async/error-text'
import { isNetworkErrorText, isTransientStatus } from '@/foundation/network/network-errors'

/** What the server answered to a request about a chat; 0 when no answer came. */
export const statusOf = (error: unknown) => (error instanceof CloudChatApiError ? error.status : 0)

export const isConnectionFailure = (error: unknown) =>
  isTransientStatus(statusOf(error)) || isNetworkErrorText(errorText(error))
