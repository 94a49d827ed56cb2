import type { ServerCore } from '../core/server-core'

/** Avatars and media references. */
export function registerMedia(_core: ServerCore): void {}
