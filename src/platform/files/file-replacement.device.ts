import { Directory, Encoding, type FilesystemPlugin } from '@capacitor/filesystem'
import { folderOf } from './data-path'

const directory = Directory.Data

/** Files on their way to their place. What a killed app left here is thrown away. */
const PARTS = '.unfinished'
/** Says which part is whole and where it belongs; read after a kill. */
const NOTICE = `${PARTS}/notice.json`

/** What the app uses of the phone's file plugin. */
export type PhoneFilesystem = Pick<
  FilesystemPlugin,
  | 'appendFile'
  | 'copy'
  | 'deleteFile'
  | 'getUri'
  | 'mkdir'
  | 'readdir'
  | 'readFile'
  | 'rename'
  | 'rmdir'
  | 'stat'
  | 'writeFile'
>

/**
 * The phone deletes a file before it moves another into its place. So it is written down first
 * which file goes where: after a kill at any moment the old file or the new one is there.
 */
export interface FileReplacement {
  /** A path for a file that is not whole yet. */
  newPart(): string
  /** Moves a part, now whole, to its path, in place of the file that is there. */
  place(part: string, target: string): Promise<void>
  /** Moves one file onto another. */
  replace(file: string, target: string): Promise<void>
}

export async function prepareFileReplacement(
  filesystem: PhoneFilesystem,
): Promise<FileReplacement> {
  let parts = 0
  let lastTurn: Promise<void> = Promise.resolve()

  /** There is one notice, so one file moves at a time. */
  function inTurn(work: () => Promise<void>): Promise<void> {
    const turn = lastTurn.then(work)
    lastTurn = turn.catch(() => undefined)
    return turn
  }

  async function move(from: string, to: string): Promise<void> {
    const rename = () => filesystem.rename({ from, to, directory })
    // The folder is nearly always there; making it first would cost a call for every file.
    await rename().catch(async () => {
      const path = folderOf(to)
      await filesystem.mkdir({ path, directory, recursive: true }).catch(() => undefined)
      await rename()
    })
  }

  async function announce(part: string, target: string): Promise<void> {
    const data = JSON.stringify({ part, target })
    await filesystem.writeFile({ path: NOTICE, directory, data, encoding: Encoding.UTF8 })
  }

  async function finishLastMove(): Promise<void> {
    const notice = await filesystem.readFile({ path: NOTICE, directory, encoding: Encoding.UTF8 })
    const { part, target } = JSON.parse(String(notice.data))
    await filesystem.stat({ path: part, directory })
    await move(part, target)
  }

  const newPart = () => `${PARTS}/${parts++}`

  // Nearly always there is nothing to finish: no notice, half of one, or a part long in its place.
  await finishLastMove().catch(() => undefined)
  await filesystem.rmdir({ path: PARTS, directory, recursive: true }).catch(() => undefined)
  await filesystem.mkdir({ path: PARTS, directory })

  return {
    newPart,

    place: (part, target) =>
      inTurn(async () => {
        await announce(part, target)
        await move(part, target)
      }),

    replace: (file, target) =>
      inTurn(async () => {
        const part = newPart()
        await announce(part, target)
        await move(file, part)
        await move(part, target).catch(async (error) => {
          await move(part, file)
          throw error
        })
      }),
  }
}
