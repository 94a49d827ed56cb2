import { createHash, randomUUID } from 'node:crypto'
import type { Account } from '../account/accounts'
import type { ServerCore } from '../core/server-core'
import { changeRow } from '../sync/vault-record'
import { openVaultStore } from '../sync/vault-store'
import { demoNotes } from './demo-notes'

/** Gives a new account notes, which reach a device as soon as its user turns the sync on. */
export function plantDemoNotes({ state }: ServerCore, account: Account): void {
  const { record, contents, save } = openVaultStore(state, account.id)
  for (const [path, text] of Object.entries(demoNotes)) {
    const content = new TextEncoder().encode(text)
    const stored = {
      hash: createHash('sha256').update(content).digest('hex'),
      size: content.length,
    }
    const versionId = randomUUID()
    contents.write(versionId, content)
    record.contents[versionId] = stored
    changeRow(record, { path, versionId, ...stored, deleted: false })
  }
  save()
}
