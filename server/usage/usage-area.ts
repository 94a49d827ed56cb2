import type { ServerCore } from '../core/server-core'

/** Traffic reports. */
export function registerUsage(_core: ServerCore): void {}
