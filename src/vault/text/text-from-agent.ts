import { vaultFileKind } from '../files/vault-file-kind'
import type { KnownToUser } from './web-pictures'

/**
 * What an agent or a program writes into a file of the vault, as it may stand there: a picture from
 * the web that the user doesn't know becomes a link.
 */
export async function textFromAgent(
  path: string,
  text: string,
  known: KnownToUser,
): Promise<string> {
  if (vaultFileKind(path) !== 'note' || !/!\[|<img/i.test(text)) return text
  // The reader of notes is large, and the app and the server start without it.
  const { linkWebPictures } = await import('./web-pictures')
  return linkWebPictures(text, known)
}
