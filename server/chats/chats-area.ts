import type { ServerCore } from '../core/server-core'

/** Cloud chats: sessions, turns with their event streams, and the chat-notify socket. */
export function registerChats(_core: ServerCore): void {}
