import type { ServerCore } from '../core/server-core'
import { SecretVault } from '../secrets/secret-vault'
import { ProgramCalls } from './program-calls'
import { registerPrograms } from './program-routes'
import { ProgramSecrets } from './program-secrets'
import { ProgramStore } from './program-store'

/** What mini programs are, keep and run. */
export function registerMiniprog(core: ServerCore): void {
  const programs = new ProgramStore(core.state)
  const secrets = new ProgramSecrets(new SecretVault(core))
  const calls = new ProgramCalls(secrets)
  registerPrograms(core, { programs, secrets, calls })
}
