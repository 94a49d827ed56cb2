import { vaultFileKind } from '../files/vault-file-kind'
import { type KnownToUser, linkWebPictures } from './web-pictures'

/**
 * What an agent or a program writes into a file of the vault, as it may stand there: a picture from
 * the web that the user doesn't know becomes a link.
 */
export const textFromAgent = (path: string, text: string, known: KnownToUser): string =>
  vaultFileKind(path) === 'note' ? linkWebPictures(text, known) : text
