import { LEFT_CHANGES_KEY } from '@/platform/files/database/left-changes'
import type { DataFiles } from '@/platform/files/files'
import { getHost } from '@/platform/host'
import { asPlainObject, finiteNumber } from '../values/json-values'
import { localChanges } from './local-store'

const PATH = 'local-store.json'
/** Counts the changes, to tell which of the two is newer. */
const COUNT_KEY = 'orbel_local_changes'

/**
 * Browsers write local storage to the disk only seconds after a change, so an app that is killed
 * soon after one loses it, be it a setting or the sign-in. The data files are written at once; a
 * copy stands there, and what local storage has lost comes back before anybody reads it.
 */
export async function keepLocalStoreCopy(files: DataFiles = getHost().files): Promise<void> {
  await restoreLost(files).catch((error) =>
    console.warn('[Storage] What local storage has lost could not be restored:', error),
  )
  let isWaiting = false
  let lastWrite = Promise.resolve()

  async function write(): Promise<void> {
    isWaiting = false
    await files.write(PATH, JSON.stringify({ ...localStorage, [LEFT_CHANGES_KEY]: undefined }))
  }

  localChanges.add(() => {
    localStorage.setItem(COUNT_KEY, `${changeCount(localStorage.getItem(COUNT_KEY)) + 1}`)
    if (isWaiting) return
    isWaiting = true
    lastWrite = lastWrite
      .then(write)
      .catch((error) => console.warn('[Storage] Local storage could not be copied:', error))
  })
}

async function restoreLost(files: DataFiles): Promise<void> {
  const text = await files.readText(PATH).catch(() => null)
  const copy = text === null ? undefined : asPlainObject(JSON.parse(text))
  const isNewer = changeCount(copy?.[COUNT_KEY]) > changeCount(localStorage.getItem(COUNT_KEY))
  if (!copy || !isNewer) return
  localStorage.clear()
  for (const [key, value] of Object.entries(copy)) localStorage.setItem(key, String(value))
}

const changeCount = (stored: unknown) => finiteNumber(Number(stored ?? 0)) ?? 0
