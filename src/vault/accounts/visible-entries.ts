import type { DataEntry, DataFiles } from '@/platform/files/files'

/** Hidden entries do not make a folder of notes look used. A folder that cannot be read is empty. */
async function visibleEntries(folder: string, files: DataFiles): Promise<DataEntry[]> {
  const entries = await files.list(folder).catch(() => [])
  return entries.filter(({ name }) => !name.startsWith('.'))
}

/** How many entries lie directly in the folder. */
export async function countVisibleEntries(folder: string, files: DataFiles): Promise<number> {
  return (await visibleEntries(folder, files)).length
}

/** How many files lie in the folder and below it. */
export async function countVisibleFiles(folder: string, files: DataFiles): Promise<number> {
  let count = 0
  for (const { name, isDirectory } of await visibleEntries(folder, files)) {
    count += isDirectory ? await countVisibleFiles(`${folder}/${name}`, files) : 1
  }
  return count
}
