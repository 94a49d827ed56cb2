import { registerAccount } from './account/account-area.ts'
import { registerChats } from './chats/chats-area.ts'
import type { ServerCore } from './core/server-core.ts'
import { registerDeletion } from './deletion/deletion-area.ts'
import { registerGrants } from './grants/grants-area.ts'
import { registerMcp } from './mcp/mcp-area.ts'
import { registerMedia } from './media/media-area.ts'
import { registerModel } from './model/model-area.ts'
import { registerOrbels } from './orbels/orbels-area.ts'
import { registerSecrets } from './secrets/secrets-area.ts'
import { registerShares } from './shares/shares-area.ts'
import { registerSync } from './sync/sync-area.ts'
import { registerUsage } from './usage/usage-area.ts'

/** All that the server offers, area by area. */
export async function registerAreas(core: ServerCore): Promise<void> {
  await registerAccount(core)
  registerChats(core)
  registerModel(core)
  registerMcp(core)
  registerMedia(core)
  registerSecrets(core)
  registerGrants(core)
  registerShares(core)
  registerOrbels(core)
  registerUsage(core)
  registerDeletion(core)
  registerSync(core)
}
