import type { ServerCore } from '../core/server-core.ts'

/** Traffic reports. */
export function registerUsage(_core: ServerCore): void {}
