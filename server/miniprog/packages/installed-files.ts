import type { VaultFiles } from '../../sync/vault-files'
import { PROGRAM_DATA, PROGRAMS } from '../program/program-store'
import type { Files } from './package-file'

function filesBelow(files: VaultFiles, folder: string): Files {
  return new Map(
    files
      .list(folder)
      .map(({ path }) => [path.slice(folder.length + 1), files.read(path) ?? new Uint8Array()]),
  )
}

export const programFiles = (files: VaultFiles, pkg: string): Files =>
  filesBelow(files, `${PROGRAMS}/${pkg}`)

export const dataFiles = (files: VaultFiles, pkg: string): Files =>
  filesBelow(files, `${PROGRAM_DATA}/${pkg}`)

/** Puts the given files in the place of all that the folder holds, or leaves it as it is. */
function replaceFolder(files: VaultFiles, folder: string, content: Files): void {
  files.atomically(() => {
    for (const { path } of files.list(folder)) {
      if (!content.has(path.slice(folder.length + 1))) files.remove(path)
    }
    for (const [path, bytes] of content) files.write(`${folder}/${path}`, bytes)
  })
}

export const replaceProgram = (files: VaultFiles, pkg: string, content: Files): void =>
  replaceFolder(files, `${PROGRAMS}/${pkg}`, content)

export const replaceData = (files: VaultFiles, pkg: string, content: Files): void =>
  replaceFolder(files, `${PROGRAM_DATA}/${pkg}`, content)
