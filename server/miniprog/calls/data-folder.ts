/*
 * Keeps a program's named texts behind one interface, either below a folder of the synced files or
 * in a Map. Callers see bare names with both: the folder is put in front and cut off again here.
 */
import type { VaultFiles } from '../../sync/vault-files'

/** What a program can keep. */
export const DATA_LIMITS = { files: 500, bytes: 100 * 1024 * 1024 }

/** Where a program keeps its data; tests give it one that is gone afterwards. */
export interface DataFolder {
  list(): { name: string; size: number }[]
  read(name: string): string | undefined
  write(name: string, text: string): void
  remove(name: string): boolean
}

export function dataFolderIn(files: VaultFiles, folder: string): DataFolder {
  return {
    // Cuts off the folder and its slash: `a/b/x.json` in `a/b` gives slice(4), `x.json`.
    list: () =>
      files.list(folder).map(({ path, size }) => ({ name: path.slice(folder.length + 1), size })),
    read: (name) => files.readText(`${folder}/${name}`),
    write: (name, text) => files.write(`${folder}/${name}`, text),
    remove: (name) => files.remove(`${folder}/${name}`) > 0,
  }
}

export function dataFolderInMemory(content: Iterable<readonly [string, string]> = []): DataFolder {
  const files = new Map(content)
  return {
    // Sizes are UTF-8 bytes and not letters: `é` counts 2.
    list: () => [...files].sort().map(([name, text]) => ({ name, size: Buffer.byteLength(text) })),
    read: (name) => files.get(name),
    write: (name, text) => void files.set(name, text),
    remove: (name) => files.delete(name),
  }
}
