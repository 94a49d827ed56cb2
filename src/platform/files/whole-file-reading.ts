import type { DataFiles } from './files'

/** A byte-order mark too: whoever writes the text back changes nothing else. */
export const wholeText = (bytes: Uint8Array<ArrayBuffer>): string =>
  new TextDecoder('utf-8', { ignoreBOM: true }).decode(bytes)

/** The ways to read a file for a store that always has all of its bytes at hand. */
export function wholeFileReading(
  read: DataFiles['read'],
): Pick<DataFiles, 'read' | 'readText' | 'readChunks' | 'displayUrl'> {
  return {
    read,

    readText: async (path) => wholeText(await read(path)),

    async readChunks(path, chunkBytes, onChunk) {
      const bytes = await read(path)
      for (let start = 0; start < bytes.length; start += chunkBytes) {
        await onChunk(bytes.slice(start, start + chunkBytes))
      }
    },

    displayUrl: async (path, mimeType) =>
      URL.createObjectURL(new Blob([await read(path)], { type: mimeType })),
  }
}
