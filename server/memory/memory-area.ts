import type { ServerCore } from '../core/server-core'

/** What orbels remember: their files, cards and dreams. */
export function registerMemory(_core: ServerCore): void {}
