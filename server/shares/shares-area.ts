import type { ServerCore } from '../core/server-core.ts'

/** Shared chats and their forks. */
export function registerShares(_core: ServerCore): void {}
