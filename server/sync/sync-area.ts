import type { ServerCore } from '../core/server-core'

/** The encrypted notes sync. */
export function registerSync(_core: ServerCore): void {}
