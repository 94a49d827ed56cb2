import { useState } from 'react'
import { useClient } from '@/client/ClientProvider'
import { alertUser } from '@/foundation/ask'
import { storageFailureText } from '@/foundation/async/storage-failure'
import { useI18n } from '@/foundation/i18n/I18nProvider'
import { isStillAwaited } from '@/notes/still-awaited'
import {
  embeddedPictures,
  removeImageEmbeds,
  rewriteImageEmbedsAfterRename,
} from '@/vault/files/image-embeds'
import type { LinkedFiles } from '@/vault/files/linked-files'
import { vaultFileKind } from '@/vault/files/vault-file-kind'
import {
  joinVaultPath,
  renamedEntryName,
  vaultBasename,
  vaultDirname,
  vaultDisplayName,
} from '@/vault/files/vault-paths'
import type { OpenNoteView } from '../use-open-note'

interface PressedImage {
  path: string
  /**
   * The note in which it was pressed, if it was not in the list of files. By the time all is known,
   * the user may have opened another one.
   */
  note?: string
}

interface ImageTask extends PressedImage {
  /** The other notes that show the image. */
  otherNotes: readonly string[]
}

export interface ImageRename extends ImageTask {
  mode: 'rename'
  /** What the user types. */
  name: string
}

export interface ImageDeletion extends ImageTask {
  mode: 'delete'
}

interface ImageFilesHost {
  view: OpenNoteView
  onDeleted: (path: string) => void
}

type Change = (text: string, shownFile: (src: string) => string | undefined) => string

/** Renames and deletes pictures, together with what shows them in notes. */
export function useImageFiles({ view, onDeleted }: ImageFilesHost) {
  const client = useClient()
  const { t } = useI18n()
  const { linked, note, session } = view
  /** The picture that the user has pressed for long. */
  const [pressed, setPressed] = useState<PressedImage | null>(null)
  const [task, setTask] = useState<ImageRename | ImageDeletion | null>(null)
  /** Other notes show the picture, and the user is asked about them; with its new path, if any. */
  const [asksAboutOthers, setAsksAboutOthers] = useState(false)
  const [busy, setBusy] = useState(false)

  async function openImageActions(source: string): Promise<void> {
    const path = (await linked.latest()).embedded(source, note?.path ?? '')
    if (path && vaultFileKind(path) === 'image') setPressed({ path, note: note?.path })
    else void alertUser(t('vault.image_not_found'))
  }

  /** The notes that show the picture, without the one that is updated anyway. */
  async function imageBacklinksExcept(path: string, except: string | undefined): Promise<string[]> {
    try {
      const files = await linked.latest()
      const hits = await client.vaultImageBacklinks(path)
      const notes = [...new Set(hits.map((hit) => hit.path))].filter((other) => other !== except)
      const shows = await Promise.all(
        notes.map(async (other) => {
          const { content } = await client.vaultRead(other)
          return embeddedPictures(content).some((src) => files.embedded(src, other) === path)
        }),
      )
      return notes.filter((_, index) => shows[index]).sort()
    } catch {
      return []
    }
  }

  async function begin(mode: 'rename' | 'delete', path: string): Promise<void> {
    const note = pressed?.note
    setPressed(null)
    const searching = imageBacklinksExcept(path, note)
    if (!(await isStillAwaited(searching))) return
    const task = { path, note, otherNotes: await searching }
    const name = vaultDisplayName(vaultBasename(path))
    setTask(mode === 'rename' ? { ...task, mode, name } : { ...task, mode })
  }

  function close(): void {
    setTask(null)
    setAsksAboutOthers(false)
  }

  async function confirm(): Promise<void> {
    if (!task) return
    if (task.mode === 'rename') {
      if (!task.name.trim()) return
      const name = renamedEntryName(task.name, task.path, false)
      if (!name) return alertUser(t('vault.new.only_dots'))
      const newPath = joinVaultPath(vaultDirname(task.path), name)
      if (newPath === task.path) return close()
      if ((await linked.latest()).at(newPath) === newPath) {
        return alertUser(`A file named "${name}" already exists.`)
      }
    }
    if (task.otherNotes.length > 0) setAsksAboutOthers(true)
    else await run(false)
  }

  /** Does what the user has confirmed, in the other notes too or not. */
  async function run(updateOthers: boolean): Promise<void> {
    if (!task || busy) return
    const notes = [...(task.note ? [task.note] : []), ...(updateOthers ? task.otherNotes : [])]
    setBusy(true)
    try {
      await session.saveNow()
      const files = await linked.latest()
      if (task.mode === 'rename') await rename(task, notes, files)
      else await remove(task, notes, files)
      close()
    } catch (error) {
      const fallback = task.mode === 'rename' ? 'Rename failed' : 'Delete failed'
      void alertUser(storageFailureText(t, error) || fallback)
    } finally {
      setBusy(false)
    }
  }

  async function rename(
    { path, name }: ImageRename,
    notes: readonly string[],
    files: LinkedFiles,
  ): Promise<void> {
    const newPath = joinVaultPath(vaultDirname(path), renamedEntryName(name, path, false))
    await client.vaultRename(path, newPath)
    await rewriteNotes(notes, files, (text, shownFile) =>
      rewriteImageEmbedsAfterRename(text, path, newPath, shownFile),
    )
  }

  async function remove(
    { path }: ImageDeletion,
    notes: readonly string[],
    files: LinkedFiles,
  ): Promise<void> {
    await rewriteNotes(notes, files, (text, shownFile) => removeImageEmbeds(text, path, shownFile))
    await client.vaultDelete(path)
    onDeleted(path)
  }

  const rewriteNotes = (notes: readonly string[], files: LinkedFiles, change: Change) =>
    client.vaultRewriteNotes(notes, (text, path) =>
      change(text, (src) => files.embedded(src, path)),
    )

  return {
    pressed,
    closeActions: () => setPressed(null),
    openImageActions,
    begin,
    task,
    rename: (name: string) => setTask((now) => (now?.mode === 'rename' ? { ...now, name } : now)),
    close,
    asksAboutOthers,
    leaveOthers: () => setAsksAboutOthers(false),
    busy,
    confirm,
    run,
  }
}

export type ImageFiles = ReturnType<typeof useImageFiles>
