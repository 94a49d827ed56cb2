import type { ServerCore } from '../core/server-core'

/** The screens of the computer in the cloud, and whose way out it takes. */
export function registerCloudDesktop(_core: ServerCore): void {}
