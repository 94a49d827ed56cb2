import type { ServerCore } from '../core/server-core'

/** What mini programs are, keep and run. */
export function registerMiniprog(_core: ServerCore): void {}
