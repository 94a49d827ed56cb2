import type { ServerCore } from '../core/server-core'

/** Requests to delete the account. */
export function registerDeletion(_core: ServerCore): void {}
