import { detectSystemLocale } from '@/client/settings/appearance'
import { translate } from '@/foundation/i18n/translate'
import { IS_NATIVE } from '@/platform/platform-name'

/** Even a slow phone with much to read needs less. */
const PATIENCE_MS = 8_000

/**
 * Tells the user what helps if the storage doesn't open: in WebKit a page of an earlier release may be
 * asleep with it, and it lets go only when its tab is closed.
 */
export async function whileStorageOpens<Result>(opening: Promise<Result>): Promise<Result> {
  const advice = document.createElement('p')
  const text = IS_NATIVE ? 'mobile.files_held' : 'mobile.storage_held'
  advice.textContent = translate(detectSystemLocale(), text)
  const advise = () => document.querySelector('.m-start')?.append(advice)
  const timer = setTimeout(advise, PATIENCE_MS)
  opening.catch(advise)
  const opened = await opening
  clearTimeout(timer)
  advice.remove()
  return opened
}
