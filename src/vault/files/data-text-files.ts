import type { DataFiles } from '@/platform/files/files'
import { getHost } from '@/platform/host'

/** Small text files of the data directory. Null for one that is missing, unreadable or empty. */
export async function readDataTextFile(
  path: string,
  files: DataFiles = getHost().files,
): Promise<string | null> {
  const text = await files.readText(path).catch(() => '')
  return text ? unwrapQuotedText(text) : null
}

/** The file holds the old text or the new one, never a part of either. */
export function writeDataTextFile(
  path: string,
  text: string,
  files: DataFiles = getHost().files,
): Promise<void> {
  return files.write(path, text)
}

const PIECE_LENGTH = 1_000_000

/**
 * The same for a text of any size: it is made and written piece by piece, and the page can go on
 * in between. Returns its number of bytes.
 */
export async function writeDataTextParts(
  path: string,
  parts: Iterable<string>,
  files: DataFiles = getHost().files,
): Promise<number> {
  const unfinished = `${path}.new`
  let size = 0
  let text = ''
  async function writeOut(target: string): Promise<void> {
    const bytes = new TextEncoder().encode(text)
    text = ''
    await (size ? files.append(target, bytes) : files.write(target, bytes))
    size += bytes.length
  }

  try {
    for (const part of parts) {
      if (text.length >= PIECE_LENGTH) await writeOut(unfinished)
      text += part
    }
    if (size) {
      await writeOut(unfinished)
      await files.rename(unfinished, path)
    } else {
      await writeOut(path)
    }
    return size
  } catch (error) {
    await deleteDataFile(unfinished, files)
    throw error
  }
}

export async function deleteDataFile(
  path: string,
  files: DataFiles = getHost().files,
): Promise<void> {
  await files.removeFile(path).catch(() => undefined)
}

/** Some earlier builds stored a JSON text as a JSON string. */
function unwrapQuotedText(text: string): string {
  if (text.length < 2 || !text.startsWith('"') || !text.endsWith('"')) return text
  try {
    const inner: unknown = JSON.parse(text)
    return typeof inner === 'string' && inner ? inner : text
  } catch {
    return text
  }
}
