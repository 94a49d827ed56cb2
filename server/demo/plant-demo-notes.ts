import type { Account } from '../account/accounts'
import type { ServerCore } from '../core/server-core'
import { installSamplePrograms } from '../miniprog/sample-programs'
import { vaultFiles } from '../sync/vault-files'
import { demoNotes } from './demo-notes'

/**
 * Gives a new account notes, which reach a device as soon as its user turns the sync on. The sample
 * programs are among them.
 */
export function plantDemoNotes({ state }: ServerCore, account: Account): void {
  const files = vaultFiles(state, account.id)
  for (const [path, text] of Object.entries(demoNotes)) files.write(path, text)
  installSamplePrograms(files)
}
