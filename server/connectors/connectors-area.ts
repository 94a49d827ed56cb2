import type { ServerCore } from '../core/server-core'

/** The messengers and boards that orbels are connected to, with a page that plays their side. */
export function registerConnectors(_core: ServerCore): void {}
