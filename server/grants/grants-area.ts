import type { ServerCore } from '../core/server-core.ts'

/** Credit grants. */
export function registerGrants(_core: ServerCore): void {}
