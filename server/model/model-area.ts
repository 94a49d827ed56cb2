import type { ServerCore } from '../core/server-core'

/** The chat-completions proxy for local chats. */
export function registerModel(_core: ServerCore): void {}
