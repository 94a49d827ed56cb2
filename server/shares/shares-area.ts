import type { ServerCore } from '../core/server-core'

/** Shared chats and their forks. */
export function registerShares(_core: ServerCore): void {}
