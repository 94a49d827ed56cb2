import type { ServerCore } from '../core/server-core.ts'

/** Requests to delete the account. */
export function registerDeletion(_core: ServerCore): void {}
