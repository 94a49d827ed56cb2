import type { DataFiles } from '@/platform/files'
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
