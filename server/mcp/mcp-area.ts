import type { ServerCore } from '../core/server-core'

/** Tools and search that the server offers to local chats. */
export function registerMcp(_core: ServerCore): void {}
