import { Encoding, type FileInfo } from '@capacitor/filesystem'
import { fromBase64, toBase64 } from './base64'
import { folderOf, nameOf } from './data-path'
import type { PhoneFilesystem } from './file-replacement.device'
import type { DataEntry, DataFiles } from './files'

/**
 * The phone's file plugin with the habits that matter: it writes in place, deletes before it moves,
 * wants the folders to be there, would delete a folder like a file, and reports in any language.
 * `step` is called before each thing that the system does; when it throws, nothing happens.
 */
export function stubPhoneFilesystem(
  files: DataFiles,
  step: () => void = () => undefined,
): PhoneFilesystem {
  const find = (path: string) => files.stat(path).catch(() => null)

  const toInfo = (path: string, { isDirectory, size, mtimeMs }: DataEntry): FileInfo => ({
    name: nameOf(path),
    type: isDirectory ? 'directory' : 'file',
    size: isDirectory ? 4096 : size,
    mtime: mtimeMs,
    uri: uriOf(path),
  })

  async function expectFolder(path: string): Promise<void> {
    if (!(await find(path))?.isDirectory) throw new Error('文件夹不存在。')
  }

  async function clearTheWay(from: string, to: string): Promise<void> {
    await expectFolder(folderOf(to))
    await files.stat(from)
    const replaced = await find(to)
    if (replaced?.isDirectory) throw new Error('目录已存在。')
    if (!replaced) return
    step()
    await files.removeFile(to)
  }

  /** Failures come without a code that would tell a missing file from a broken one. */
  function inPhoneWords<Arguments extends unknown[], Result>(
    call: (...args: Arguments) => Promise<Result>,
  ) {
    return (...args: Arguments) =>
      call(...args).catch((): Promise<Result> => Promise.reject(new Error('操作失败。')))
  }

  return {
    readFile: inPhoneWords(async ({ path, encoding, offset = 0, length }) => {
      step()
      const content = await files.read(path)
      const part = content.slice(offset, length ? offset + length : undefined)
      return {
        data: encoding
          ? new TextDecoder('utf-8', { ignoreBOM: true }).decode(part)
          : toBase64(part),
      }
    }),

    writeFile: inPhoneWords(async ({ path, data, encoding }) => {
      await expectFolder(folderOf(path))
      const content = encoding === Encoding.UTF8 ? encode(String(data)) : fromBase64(String(data))
      step()
      await files.write(path, content.slice(0, content.length / 2))
      step()
      await files.write(path, content)
      return { uri: uriOf(path) }
    }),

    appendFile: inPhoneWords(async ({ path, data }) => {
      await files.stat(path)
      step()
      await files.append(path, fromBase64(data))
    }),

    deleteFile: inPhoneWords(async ({ path }) => {
      step()
      await files.removeFile(path).catch(() => files.removeFolder(path, true))
    }),

    mkdir: inPhoneWords(async ({ path, recursive }) => {
      if (!recursive) await expectFolder(folderOf(path))
      if (await find(path)) throw new Error('exists')
      step()
      await files.makeFolder(path)
    }),

    rmdir: inPhoneWords(async ({ path, recursive = false }) => {
      step()
      await files.removeFolder(path, recursive)
    }),

    readdir: inPhoneWords(async ({ path }) => {
      step()
      const entries = await files.list(path)
      return { files: entries.map((entry) => toInfo(`${path}/${entry.name}`, entry)).reverse() }
    }),

    stat: inPhoneWords(async ({ path }) => {
      step()
      return toInfo(path, await files.stat(path))
    }),

    getUri: inPhoneWords(async ({ path }) => ({ uri: uriOf(path) })),

    rename: inPhoneWords(async ({ from, to }) => {
      await clearTheWay(from, to)
      step()
      await files.rename(from, to)
    }),

    copy: inPhoneWords(async ({ from, to }) => {
      await clearTheWay(from, to)
      step()
      await files.copy(from, to)
      return { uri: uriOf(to) }
    }),
  }
}

const encode = (text: string) => new TextEncoder().encode(text)

const uriOf = (path: string) => encodeURI(`file:///data/user/0/app.orbel/files/${path}`)
