import type { ServerCore } from '../core/server-core'
import { registerButler } from './butler'
import { registerOrbelDetails } from './orbel-details'
import { OrbelStore } from './orbel-store'
import { orbelVoice } from './orbel-voice'
import { registerOwnOrbels } from './own-orbels'

/** The agents of a user, each with a soul and a home chat. */
export function registerOrbels(core: ServerCore): void {
  const orbels = new OrbelStore(core)
  core.instructions.push((chat) => orbelVoice(orbels, chat))
  // Before the routes that take the id of an orbel in the same place.
  registerButler(core, orbels)
  registerOwnOrbels(core, orbels)
  registerOrbelDetails(core, orbels)
}
