import type { ServerCore } from '../core/server-core'

/** Credit grants. */
export function registerGrants(_core: ServerCore): void {}
