import type { Translate } from '@/foundation/i18n/translate'
import { isHtmlFile, isPresentationFile } from './file-types'

/** What a file is that a local chat wrote, or else where it lies. */
export function localFileKind(
  { path, isVault }: { path: string; isVault: boolean },
  t: Translate,
): string {
  if (isHtmlFile(path)) return 'HTML'
  if (isPresentationFile(path)) return 'PPT'
  return t(isVault ? 'nav.vault' : 'panel.workspace')
}
