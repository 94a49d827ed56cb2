import type { ServerCore } from '../core/server-core.ts'

/** Tools and search that the server offers to local chats. */
export function registerMcp(_core: ServerCore): void {}
