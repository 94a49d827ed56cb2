import { openBrowserCredentials } from './credentials/credentials.browser'
import { nameOf } from './files/data-path'
import type { DataFiles } from './files/files'
import { openBrowserFiles } from './files/files.browser'
import {
  type AppLifecycle,
  type Host,
  type Network,
  type NetworkState,
  type OutsideApps,
  requireWebUrl,
} from './host'
import { withoutPhone } from './without-phone'

export async function openBrowserHost(): Promise<Host> {
  const [files, credentials] = await Promise.all([openBrowserFiles(), openBrowserCredentials()])
  // For good: a step may still be on its way while one screen hands over to the next.
  window.addEventListener('popstate', followHistory)
  return {
    files,
    credentials,
    app: browserAppLifecycle,
    network: browserNetwork,
    outside: createBrowserOutsideApps(files),
    ...withoutPhone,
  }
}

/** A browser follows links by itself, and closes its tabs itself. */
const browserAppLifecycle: AppLifecycle = {
  /** The address of the page, unless it is the app's own. A reload does not follow it again. */
  async takeLaunchUrl() {
    const { href, pathname } = location
    if (pathname === '/') return null
    history.replaceState(history.state, '', '/')
    return href
  },
  onUrlOpen: () => () => undefined,

  onActiveChange(listener) {
    const tell = () => listener(!document.hidden)
    document.addEventListener('visibilitychange', tell)
    return () => document.removeEventListener('visibilitychange', tell)
  },

  onBackButton(listener) {
    const goBack = () => listener(true)
    onBack = goBack
    return () => {
      if (onBack === goBack) onBack = null
    }
  },
  keepBackSteps,
  exit: async () => undefined,
}

/** The state of an entry that stands for something to close: how many of them lie up to it. */
interface BackEntry {
  backSteps: number
}

const position = () => (history.state as BackEntry | null)?.backSteps ?? 0

/** Longer than a step in the history takes on a slow phone: one that came later would close what opened since. */
const UNHEARD_MS = 5000

let wanted = 0
let lastPosition = 0
/** Of the history, up to the newest of these entries: any beyond it are a mini program's. */
let ownLength = Number.POSITIVE_INFINITY
let onBack: (() => void) | null = null
/** Set while the page itself is going back to the entry that it was opened with; each time another one. */
let tidying: object | null = null

/**
 * Lets the browser's Back close what is open in the page, by as many entries in its history. They
 * come when something opens, never after a Back: browsers pass over entries that no touch led to.
 */
function keepBackSteps(count: number): void {
  wanted = count
  // One screen may close and the next open in the same moment.
  queueMicrotask(settle)
}

function settle(): void {
  if (tidying !== null) return
  if (wanted === 0 && position() > 0) goToFirstEntry()
  for (let step = position() + 1; step <= wanted; step++) {
    history.pushState({ backSteps: step } satisfies BackEntry, '')
    ownLength = history.length
  }
  lastPosition = position()
}

/** Pages of mini programs leave entries among those of the app: counting steps may lead to one of them. */
function goToFirstEntry(): void {
  const { navigation } = window as Partial<Pick<Window, 'navigation'>>
  const first = navigation?.entries()[(navigation.currentEntry?.index ?? 0) - position()]
  const step = {}
  tidying = step
  const endUnheard = () => {
    if (tidying !== step) return
    if (position() > 0) beginHere()
    else followHistory()
  }
  if (navigation && first) {
    const { committed, finished } = navigation.traverseTo(first.key)
    // Both fail when the user goes elsewhere meanwhile.
    committed?.catch(() => undefined)
    finished?.then(endUnheard, endUnheard)
  } else if (history.length > ownLength) {
    // Safari loads the page anew after a step to an entry whose program has gone.
    beginHere()
  } else {
    history.go(-position())
    setTimeout(endUnheard, UNHEARD_MS)
  }
}

/**
 * No event tells of a step to an entry of a mini program, and Safari keeps no other state with it. What
 * opens next is closed from a new one.
 */
function beginHere(): void {
  history.pushState({ backSteps: 0 } satisfies BackEntry, '')
  ownLength = history.length
  followHistory()
}

function followHistory(): void {
  const wentBack = position() < lastPosition
  lastPosition = position()
  if (wentBack && tidying === null) {
    onBack?.()
    return
  }
  tidying = null
  settle()
}

const browserNetwork: Network = {
  state: async () => currentState(),

  onChange(listener) {
    const tell = () => listener(currentState())
    window.addEventListener('online', tell)
    window.addEventListener('offline', tell)
    return () => {
      window.removeEventListener('online', tell)
      window.removeEventListener('offline', tell)
    }
  },
}

function currentState(): NetworkState {
  const connected = navigator.onLine
  return { connected, connectionType: connected ? 'unknown' : 'none' }
}

function createBrowserOutsideApps(files: DataFiles): OutsideApps {
  return {
    async openInAppBrowser(url) {
      window.open(requireWebUrl(url), '_blank', 'noopener')
    },

    async openFile(path, mimeType) {
      const link = document.createElement('a')
      link.href = await files.displayUrl(path, mimeType)
      link.download = nameOf(path)
      link.click()
      // The browser reads the file after the click has returned.
      setTimeout(() => URL.revokeObjectURL(link.href), 60_000)
    },
  }
}
