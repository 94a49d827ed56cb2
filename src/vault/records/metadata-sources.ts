import { readLocal, removeLocal } from '@/foundation/state/local-store'
import type { DataFiles } from '@/platform/files/files'
import {
  legacySyncMetadataKey,
  syncMetadataFileName,
  syncMetadataFilePath,
} from '../accounts/account-storage-layout'
import { deleteDataFile, readDataTextFile } from '../files/data-text-files'
import { countFileEntries, pickRicherMetadataPayload } from './metadata-document'

interface MetadataOwner {
  accountId: string | null
  env: string
  /** The account takes over the notes of an earlier build. */
  adoptLeftovers: boolean
}

interface MetadataSources {
  filePath: string
  /** What the profile's own file holds. */
  current: string | null
  /** The text to go on with: the richest of all that was found. */
  merged: string | null
  /** Removes what earlier builds left behind; only once the merged text is safe. */
  removeLegacy(): Promise<void>
}

/** Earlier builds kept one file for all accounts, and before that local-storage items. */
export async function readMetadataSources(
  { accountId, env, adoptLeftovers }: MetadataOwner,
  files: DataFiles,
): Promise<MetadataSources> {
  const filePath = syncMetadataFilePath(accountId, env)
  const leftoverPath = syncMetadataFileName(env)
  const accountKey = legacySyncMetadataKey(accountId, env)
  const leftoverKey = legacySyncMetadataKey(null, env)

  const current = await readDataTextFile(filePath, files)
  const isLeftoverWanted = accountId !== null && (adoptLeftovers || current === null)
  const leftover = isLeftoverWanted ? await readDataTextFile(leftoverPath, files) : null
  const accountItem = readLocal(accountKey)
  const leftoverItem = readLocal(leftoverKey)
  console.info('[sync-metadata:migrate] sources', {
    file: describe(current),
    accountKey: describe(accountItem),
    leftoverKey: describe(leftoverItem),
    leftoverFile: describe(leftover),
  })

  const items = pickRicherMetadataPayload(accountItem, leftoverItem)
  const adopted = pickRicherMetadataPayload(leftover, leftoverItem)
  return {
    filePath,
    current,
    merged:
      current === null
        ? pickRicherMetadataPayload(items, leftover)
        : pickRicherMetadataPayload(current, adoptLeftovers ? adopted : items),
    async removeLegacy() {
      if (accountItem !== null) removeLocal(accountKey)
      if (leftoverItem !== null) removeLocal(leftoverKey)
      if (leftover !== null) await deleteDataFile(leftoverPath, files)
    },
  }
}

const describe = (text: string | null) =>
  text === null ? 'absent' : `${text.length} characters, ${countFileEntries(text)} files`
