import type { ServerCore } from '../core/server-core'

/** Cloud secrets, paste warnings and secret requests. */
export function registerSecrets(_core: ServerCore): void {}
