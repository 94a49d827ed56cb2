import type { FileInfo } from '@capacitor/filesystem'
import type { PhoneFilesystem } from './file-replacement.device'

const NUMBERS = /=~([\da-z.]+)~=/g
/** In front of a name that has all its letters apart. */
const APART = '=~~='

const onDisk = (path: string) => path.split('/').map(nameOnDisk).join('/')

function nameOnDisk(name: string): string {
  const isWhole = name.normalize() === name
  if (isWhole && name.search(NUMBERS) < 0 && !name.startsWith(APART)) return name
  // The numbers of a long name would not fit on the disk.
  if (!isWhole && name.normalize('NFD') === name) return APART + name
  return name.replace(/[~\x80-\uffff]+/g, asNumbers)
}

const asNumbers = (letters: string) =>
  `=~${Array.from(letters, (letter) => letter.codePointAt(0)?.toString(36)).join('.')}~=`

function asWritten(name: string): string {
  if (name.startsWith(APART)) return name.slice(APART.length).normalize('NFD')
  return name.normalize().replace(NUMBERS, (_, numbers: string) => {
    const letters = numbers.split('.').map((number) => Number.parseInt(number, 36))
    return String.fromCodePoint(...letters)
  })
}

const withName = <Info extends FileInfo>(info: Info): Info => ({
  ...info,
  name: asWritten(info.name),
})

/**
 * An iPhone takes letters apart, an "é" into two, and has one file for both ways to write a name. Here
 * that is the name with whole letters, as nearly everybody writes it. One with all letters apart, as
 * Macs write it, has a mark on the disk, and one that is written in yet another way has numbers.
 */
export function keepingNames(filesystem: PhoneFilesystem): PhoneFilesystem {
  const to =
    <Options extends { path: string }, Result>(call: (options: Options) => Promise<Result>) =>
    (options: Options) =>
      call({ ...options, path: onDisk(options.path) })
  const { appendFile, copy, deleteFile, getUri, mkdir, readdir } = filesystem
  const { readFile, rename, rmdir, stat, writeFile } = filesystem
  return {
    appendFile: to(appendFile),
    deleteFile: to(deleteFile),
    getUri: to(getUri),
    mkdir: to(mkdir),
    readFile: to(readFile),
    rmdir: to(rmdir),
    writeFile: to(writeFile),
    stat: async (options) => withName(await to(stat)(options)),
    readdir: async (options) => ({ files: (await to(readdir)(options)).files.map(withName) }),
    rename: (options) => rename({ ...options, from: onDisk(options.from), to: onDisk(options.to) }),
    copy: (options) => copy({ ...options, from: onDisk(options.from), to: onDisk(options.to) }),
  }
}
