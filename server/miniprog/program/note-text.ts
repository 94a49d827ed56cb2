import { linkWebPictures } from '@/vault/text/web-pictures'
import type { VaultFiles } from '../../sync/vault-files'

/**
 * What an agent or a program writes into a file, as it may stand there: notes load their pictures at
 * once. `messages`: what the user has written to the agent.
 */
export function noteText(
  files: Pick<VaultFiles, 'readText'>,
  path: string,
  text: string,
  messages: readonly string[] = [],
): string {
  if (!/\.md$/i.test(path)) return text
  return linkWebPictures(text, { before: files.readText(path), messages })
}
