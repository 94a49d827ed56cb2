import { registerAccount } from './account/account-area'
import { registerChats } from './chats/chats-area'
import { registerCloudDesktop } from './cloud-desktop/cloud-desktop-area'
import { registerComputer } from './computer/computer-area'
import { registerConnectors } from './connectors/connectors-area'
import type { ServerCore } from './core/server-core'
import { registerDeletion } from './deletion/deletion-area'
import { provideDemoAccounts } from './demo/demo-accounts'
import { registerGrants } from './grants/grants-area'
import { registerMcp } from './mcp/mcp-area'
import { registerMedia } from './media/media-area'
import { registerMemory } from './memory/memory-area'
import { registerMiniprog } from './miniprog/miniprog-area'
import { registerModel } from './model/model-area'
import { registerNotes } from './notes/notes-area'
import { registerOrbels } from './orbels/orbels-area'
import { registerSecrets } from './secrets/secrets-area'
import { registerShares } from './shares/shares-area'
import { registerSpeech } from './speech/speech-area'
import { registerSync } from './sync/sync-area'
import { registerUsage } from './usage/usage-area'

/**
 * The protocol, area by area. In the folder of each, the files named `…-area`, `…-routes` and
 * `…-socket` say what it answers.
 */
export async function registerAreas(core: ServerCore): Promise<void> {
  registerAccount(core)
  registerChats(core)
  registerModel(core)
  registerMcp(core)
  registerMedia(core)
  registerSecrets(core)
  registerGrants(core)
  registerShares(core)
  registerOrbels(core)
  registerMemory(core)
  registerConnectors(core)
  registerUsage(core)
  registerDeletion(core)
  registerSync(core)
  registerSpeech(core)
  registerComputer(core)
  registerCloudDesktop(core)
  registerMiniprog(core)
  registerNotes(core)
  await provideDemoAccounts(core)
}
