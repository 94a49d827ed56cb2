import type { ChatBook } from '../chats/chat-book'
import type { SendChat } from '../turns/send-records'

/** Takes every message: the reply is written on the server or here, as its chat is. */
export function sendInChat(
  chats: ChatBook,
  { toServer, toLocalAgent }: { toServer: SendChat; toLocalAgent: SendChat },
): SendChat {
  return async (request, options = {}) => {
    await chats.whenLoaded()
    if (!chats.require(request.sessionId).cloudChat) return toLocalAgent(request, options)
    if (options.continueAssistantMessageId) {
      throw new Error('云端聊天暂不支持从断点续写当前回合，请发送新消息或等待服务端完成。')
    }
    if (options.repayReplyToIds?.length) throw new Error('云端聊天暂不支持畅聊还债。')
    return toServer(request, options)
  }
}
