import type { Text } from '@codemirror/state'
import { Listeners } from '@/foundation/state/listeners'
import { hasSameFields } from '@/foundation/values/same-fields'
import { isSyncConflictPath } from '@/vault/cycle/rules/path-rules'
import { builtinVaultFolderOf } from '@/vault/files/builtin-vault-folders'
import type { FileChange } from '@/vault/files/file-changes'
import { movedVaultPath } from '@/vault/files/vault-paths'
import { type NoteClient, NoteDraft } from './note-draft'
import { UnsavedKeys } from './unsaved-keys'

export type NoteMode = 'preview' | 'edit'

/** The open note as the screen shows it. It is not told of each key: the editor has that text. */
export interface OpenNote {
  path: string
  text: string
  isSaved: boolean
  mode: NoteMode
  /** A new or empty note is there to be written: the editor has the cursor at once. */
  startsWriting: boolean
  /** The file is not in UTF-8: written back, its words would be lost. */
  isReadOnly: boolean
  /** Tells one opening from the next, also of the same note. */
  opening: number
}

/** What the session needs of the editor, as long as there is one. */
interface SessionEditor {
  /** False while the user is in the middle of a word. */
  replaceDocument(text: string): boolean
}

/** Which note is open, and how its text gets into its file. At most one is open. */
export class NoteSession {
  editor: SessionEditor | null = null
  private note: OpenNote | null = null
  private draft: NoteDraft | null = null
  /** Closed notes whose last words could not be written yet. */
  private readonly unwritten = new Set<NoteDraft>()
  private openings = 0
  /** Where the sync has put the text of the open note, until another one is in its place. */
  private copyPath: string | undefined
  /** The vault whose last words come back, or are back in their notes. */
  private completed: { vaultRoot: string; done: Promise<void> } | undefined
  private readonly unsavedKeys = new UnsavedKeys((vaultRoot) =>
    this.drafts().filter((draft) => !draft.isSaved && draft.vaultRoot === vaultRoot),
  )
  private readonly listeners = new Listeners()

  constructor(
    private readonly client: NoteClient,
    private readonly onSaveFailed: (error: unknown) => void,
    /** The words that the user sees have moved to a copy, and others take their place. */
    private readonly onPutAside: (path: string, copyPath: string) => void = () => undefined,
  ) {}

  readonly subscribe = this.listeners.add
  readonly get = (): OpenNote | null => this.note

  /**
   * Saves the note that is open, then opens this one. Fails, and keeps the old one, if it can't be
   * read. False when something else was opened or closed in the meantime, which then counts.
   */
  async open(path: string, mode: NoteMode = 'preview'): Promise<boolean> {
    const opening = ++this.openings
    await this.bringBackUnsavedKeys()
    await this.saveNow()
    const { content, isUtf8 } = await this.client.vaultRead(path)
    if (opening !== this.openings) return false
    // Words that could not be written are still the newest of their note.
    const kept = [...this.unwritten].find((draft) => draft.path === path)
    const isReadOnly = !isUtf8
    const opensToRead = isReadOnly || builtinVaultFolderOf(path)?.defaultReadOnly
    const shownMode = opensToRead ? 'preview' : mode
    this.show(kept ?? this.draftOf(path, content), { isReadOnly, mode: shownMode })
    return true
  }

  setMode(mode: NoteMode): void {
    if (!this.note || this.note.isReadOnly) return
    void this.saveNow()
    const startsWriting = mode === 'edit' && !this.note.text.trim()
    this.note = { ...this.note, mode, startsWriting }
    this.listeners.notify()
  }

  typed(text: string | Text): void {
    if (!this.note?.isReadOnly) this.draft?.typed(text)
  }

  /**
   * Ends when all typed words are in their files, or the user has been told why they aren't. What
   * the screen shows is up to date at once.
   */
  async saveNow(): Promise<void> {
    this.tell()
    await Promise.all(this.drafts().map((draft) => this.save(draft)))
  }

  /** The app is put away, and may not come back. */
  putAway(): void {
    this.unsavedKeys.keepAtOnce(this.vaultRoot())
    void this.saveNow()
  }

  /** Writes what was typed when the app ended, and was not in its file yet. */
  bringBackUnsavedKeys(): Promise<void> {
    const vaultRoot = this.vaultRoot()
    if (this.completed?.vaultRoot !== vaultRoot) {
      this.completed = { vaultRoot, done: this.readUnsavedKeys(vaultRoot) }
    }
    return this.completed.done
  }

  private async readUnsavedKeys(vaultRoot: string): Promise<void> {
    const kept = await this.unsavedKeys.read(vaultRoot)
    if (vaultRoot !== this.vaultRoot()) return
    for (const { path, base, text } of kept) {
      const draft = this.draftOf(path, base)
      this.unwritten.add(draft)
      draft.typed(text)
    }
  }

  async close(): Promise<void> {
    const opening = this.openings
    await this.saveNow()
    if (opening === this.openings) this.show(null)
  }

  /** Hears of each change of the vault, its own included. */
  noticeChange(change: FileChange): void {
    const path = change.type === 'moved' ? change.newPath : change.path
    // Two devices changed a note: the sync puts this one's text aside, and the note stays open.
    const isPutAside =
      change.type === 'moved' && isSyncConflictPath(path) && !isSyncConflictPath(change.path)
    if (change.type === 'moved' && !isPutAside) this.follow(change.path, path)
    if (isPutAside && change.path === this.note?.path) this.copyPath = path
    if (change.type !== 'removed' && path === this.note?.path) void this.reloadOpenNote()
  }

  /** The note, or a folder above it, has a new path. */
  private follow(oldPath: string, newPath: string): void {
    for (const draft of this.drafts()) {
      const path = movedVaultPath(draft.path, oldPath, newPath)
      if (path !== undefined) draft.follow(path)
    }
    this.tell()
  }

  /** The note was deleted: nothing of it is written any more. */
  forget(path: string): void {
    if (this.draft?.path !== path) return
    this.draft.discard()
    this.show(null)
  }

  private async reloadOpenNote(): Promise<void> {
    const { copyPath } = this
    this.copyPath = undefined
    await this.draft?.readAgain()
    if (copyPath && this.note) this.onPutAside(this.note.path, copyPath)
  }

  /** The screen goes. Nothing is written later than now. */
  end(): void {
    void this.saveNow()
    this.show(null)
  }

  private vaultRoot(): string {
    return this.client.getVaultRoot()
  }

  private drafts(): NoteDraft[] {
    return [...new Set([...this.unwritten, ...(this.draft ? [this.draft] : [])])]
  }

  private show(
    draft: NoteDraft | null,
    how: Pick<OpenNote, 'isReadOnly' | 'mode'> = { isReadOnly: false, mode: 'preview' },
  ): void {
    this.openings++
    // A word may still have come while the others were being written.
    if (this.draft && !this.draft.isSaved) this.unwritten.add(this.draft)
    this.draft = draft
    const startsWriting = how.mode === 'edit'
    this.note = draft && { ...shown(draft), ...how, startsWriting, opening: this.openings }
    this.listeners.notify()
  }

  private tell(): void {
    if (!this.draft || !this.note) return
    const note = { ...this.note, ...shown(this.draft) }
    if (hasSameFields(note, this.note)) return
    this.note = note
    this.listeners.notify()
  }

  private draftOf(path: string, content: string): NoteDraft {
    const draft = new NoteDraft(
      this.client,
      {
        onPause: () => void this.saveNow(),
        onChange: () => this.onDraftChange(draft),
        show: (text) => draft !== this.draft || (this.editor?.replaceDocument(text) ?? true),
      },
      path,
      content,
    )
    return draft
  }

  private onDraftChange(draft: NoteDraft): void {
    // Saved ones are kept no longer: they would come back over what is typed later.
    if (draft.vaultRoot === this.vaultRoot()) this.unsavedKeys.keep(draft.vaultRoot)
    if (draft !== this.draft) return
    const { note } = this
    if (note?.isSaved !== draft.isSaved || draft.isSaved) this.tell()
  }

  private async save(draft: NoteDraft): Promise<void> {
    try {
      await draft.save()
      this.unwritten.delete(draft)
    } catch (error) {
      this.unwritten.add(draft)
      this.onSaveFailed(error)
    }
  }
}

const shown = ({ path, text, isSaved }: NoteDraft) => ({ path, text, isSaved })
