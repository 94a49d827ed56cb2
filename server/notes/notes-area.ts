import type { ServerCore } from '../core/server-core'
import { ProgramStore } from '../miniprog/program/program-store'
import { vaultTools } from './vault-tools'

/** What agents in the cloud do with the user's notes. Mini programs are notes, too. */
export function registerNotes(core: ServerCore): void {
  core.tools.push(...vaultTools(new ProgramStore(core.state), core))
}
