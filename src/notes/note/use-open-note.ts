import {
  useCallback,
  useEffect,
  useLayoutEffect,
  useMemo,
  useReducer,
  useRef,
  useState,
  useSyncExternalStore,
} from 'react'
import { useClient } from '@/client/ClientProvider'
import { alertUser, ask } from '@/foundation/ask'
import { errorText } from '@/foundation/async/error-text'
import { storageFailureText } from '@/foundation/async/storage-failure'
import { useLatest } from '@/foundation/async/use-latest'
import { useI18n } from '@/foundation/i18n/I18nProvider'
import { builtinVaultFolderOf } from '@/vault/files/builtin-vault-folders'
import { changedPaths } from '@/vault/files/file-changes'
import { vaultBasename } from '@/vault/files/vault-paths'
import { parseNoteTarget } from '@/vault/text/note-headings'
import type { ReadingPlace } from '../editor/reading-place'
import type { VaultEditorHandle } from '../editor/VaultEditor'
import { useLinkedFiles } from './linked-files/use-linked-files'
import { MediaUrls } from './media/media-urls'
import { placeOnPage, showPlaceOnPage } from './page-place'
import { scrollToHeading } from './scroll-to-heading'
import { type NoteMode, NoteSession, type OpenNote } from './writing/note-session'

/** The page or the editor that shows the note has to be there first. */
const HEADING_SCROLL_DELAY_MS = 80

interface OpenNoteHost {
  /** The folder that the list shows. */
  listedFolder: string
  /** Opens a file that a link names, each kind in its own way. */
  openFile: (path: string, heading?: string) => void
  /** Lets the user choose, where a link fits several notes. */
  chooseNote: (paths: readonly string[]) => void
}

/** The open note: read or edited, with its links and pictures. */
export function useOpenNote(host: OpenNoteHost) {
  const { t } = useI18n()
  const latestHost = useLatest(host)
  const session = useSession()
  const note = useSyncExternalStore(session.subscribe, session.get)
  const linked = useLinkedFiles(note !== null)

  /** Where the reader was, until the page or the editor that takes over is there. */
  const lastPlace = useRef<ReadingPlace>(null)

  const editor = useRef<VaultEditorHandle>(null)
  const attachEditor = useCallback(
    (handle: VaultEditorHandle | null) => {
      editor.current = handle
      session.editor = handle
      const place = handle && takeOut(lastPlace)
      if (place) handle.showPlace(place)
    },
    [session],
  )
  const page = useRef<HTMLDivElement>(null)
  const mode = note?.mode
  useLayoutEffect(() => {
    const place = mode === 'preview' && takeOut(lastPlace)
    if (place && page.current) void showPlaceOnPage(page.current, place)
  }, [mode])

  const [editorMode, setEditorMode] = useState<'live' | 'source'>('live')
  /** The opening in which the user has agreed to edit the data of an app. */
  const [confirmedOpening, setConfirmedOpening] = useState(0)

  const showHeading = useCallback(async (heading: string): Promise<boolean> => {
    if (editor.current) return editor.current.scrollToHeading(heading)
    return page.current !== null && scrollToHeading(page.current, heading)
  }, [])

  const setWantedHeading = useWantedHeading(note, showHeading)

  /** Resolves to whether it is open: not when the user has gone on to something else by then. */
  const openNote = useCallback(
    async (path: string, mode: NoteMode = 'preview', heading?: string): Promise<boolean> => {
      if (heading && session.get()?.path === path) {
        setWantedHeading((await showHeading(heading)) ? null : heading)
        return true
      }
      lastPlace.current = null
      try {
        const isOpen = await session.open(path, mode)
        if (isOpen) setWantedHeading(heading ?? null)
        return isOpen
      } catch (error) {
        void alertUser(errorText(error))
        return false
      }
    },
    [session, showHeading, setWantedHeading],
  )

  async function mayEdit(): Promise<boolean> {
    if (!note || builtinVaultFolderOf(note.path)?.editConfirm !== 'twice') return true
    if (confirmedOpening === note.opening) return true
    if (!(await ask(t('vault.miniprog_data_edit_warn')))) return false
    if (!(await ask(t('vault.miniprog_data_edit_again')))) return false
    setConfirmedOpening(note.opening)
    return true
  }

  async function switchMode(): Promise<void> {
    if (note?.mode === 'edit') {
      lastPlace.current = editor.current?.place() ?? null
      session.setMode('preview')
    } else if (await mayEdit()) {
      lastPlace.current = page.current && placeOnPage(page.current)
      session.setMode('edit')
    }
  }

  const notePath = note?.path ?? ''
  const openWikilink = useCallback(
    async (target: string) => {
      const { note: name, heading } = parseNoteTarget(target)
      if (!name) {
        if (heading) await openNote(notePath, undefined, heading)
        return
      }
      const reader = { notePath, listedFolder: latestHost.current.listedFolder }
      const [found, ...others] = (await linked.latest()).linked(name, reader)
      if (found === undefined) return
      if (others.length > 0) latestHost.current.chooseNote([found, ...others])
      else latestHost.current.openFile(found, heading)
    },
    [notePath, openNote, linked, latestHost],
  )

  const linkedNotes = useCallback(
    (target: string): readonly string[] =>
      // Until the vault has been read, no link is called missing.
      linked.isKnown
        ? linked.files.linked(target, { notePath, listedFolder: host.listedFolder })
        : [target],
    [linked, notePath, host.listedFolder],
  )
  const isLinkMissing = useCallback(
    (target: string) => !target.startsWith('#') && linkedNotes(target).length === 0,
    [linkedNotes],
  )
  const mediaResolver = useMediaResolver(notePath, linked, note?.opening)

  return {
    note,
    session,
    attachEditor,
    page,
    linked,
    editorMode,
    setEditorMode,
    openNote,
    switchMode,
    openWikilink,
    linkedNotes,
    isLinkMissing,
    mediaResolver,
  }
}

export type OpenNoteView = ReturnType<typeof useOpenNote>

function takeOut<Content>(holder: { current: Content | null }): Content | null {
  const { current } = holder
  holder.current = null
  return current
}

/** For a heading that a link names: the page may not show it yet, or the text may get it later. */
function useWantedHeading(
  note: OpenNote | null,
  showHeading: (heading: string) => Promise<boolean>,
): (heading: string | null) => void {
  const [wanted, setWanted] = useState<string | null>(null)
  const { opening, mode, text, isSaved = true } = note ?? {}

  // biome-ignore lint/correctness/useExhaustiveDependencies: each of them may bring the heading
  useEffect(() => {
    if (wanted === null || opening === undefined) return
    // Who writes has gone on: the cursor stays where the words are.
    if (!isSaved) {
      setWanted(null)
      return
    }
    const timer = setTimeout(async () => {
      if (await showHeading(wanted)) setWanted((now) => (now === wanted ? null : now))
    }, HEADING_SCROLL_DELAY_MS)
    return () => clearTimeout(timer)
  }, [wanted, opening, mode, text, isSaved, showHeading])
  return setWanted
}

/** Saves when the app is put away: it may not come back. Failures are told once, not at each pause. */
function useSession(): NoteSession {
  const client = useClient()
  const { t } = useI18n()
  const latestT = useLatest(t)
  const told = useRef('')
  const [session] = useState(() => {
    const tellFailure = (error: unknown) => {
      const text = storageFailureText(latestT.current, error)
      if (document.hidden || told.current === text) return
      told.current = text
      void alertUser(text)
    }
    const tellPutAside = (path: string, copyPath: string) => {
      const name = vaultBasename(copyPath)
      void alertUser(latestT.current('vault.sync.conflict.concurrent_edit', { path, name }))
    }
    return new NoteSession(client, tellFailure, tellPutAside)
  })

  useEffect(() => {
    const stopWatching = session.subscribe(() => {
      if (session.get()?.isSaved) told.current = ''
    })
    // Hidden, what was typed last is written; seen again, what failed is tried once more.
    const putAway = () => session.putAway()
    document.addEventListener('visibilitychange', putAway)
    window.addEventListener('pagehide', putAway)
    session.bringBackUnsavedKeys()
    return () => {
      stopWatching()
      document.removeEventListener('visibilitychange', putAway)
      window.removeEventListener('pagehide', putAway)
      session.end()
    }
  }, [session])

  useEffect(
    () => client.onVaultFilesChanged((change) => session.noticeChange(change)),
    [client, session],
  )
  return session
}

/** Finds where the web view can load a picture, film or sound of the note from. */
function useMediaResolver(
  notePath: string,
  linked: ReturnType<typeof useLinkedFiles>,
  opening: number | undefined,
) {
  const client = useClient()
  const urls = useMemo(() => new MediaUrls((path) => client.vaultGetMediaUrl(path)), [client])

  /** How often a file that the note shows has changed. */
  const [changes, countChange] = useReducer((count: number) => count + 1, 0)

  // biome-ignore lint/correctness/useExhaustiveDependencies: each opening has URLs of its own
  useEffect(() => () => urls.release(), [urls, opening])
  useEffect(
    () =>
      client.onVaultFilesChanged((change) => {
        for (const path of changedPaths(change)) if (urls.forget(path)) countChange()
      }),
    [client, urls],
  )

  // biome-ignore lint/correctness/useExhaustiveDependencies: a picture may have changed, or be there only now
  return useCallback(
    async (source: string): Promise<string | null> => {
      if (/^(https?:|data:image\/)/i.test(source)) return source
      const path = (await linked.latest()).embedded(source, notePath)
      return path === undefined ? null : urls.get(path)
    },
    [urls, linked, linked.files, notePath, changes],
  )
}
