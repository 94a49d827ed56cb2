/*
 * Keeps a short list of shortcuts for each user in local storage. Nothing is cached here: a toggle
 * reads the stored list, works out the new one, writes it and then notifies the listeners. Reading
 * tidies whatever is stored, so callers get at most four entries, each with a package of its own
 * and a name.
 */
import { Listeners } from '@/foundation/state/listeners'
import { readLocalJson, writeLocal } from '@/foundation/state/local-store'
import { asList, asPlainObject, nonEmptyTrimmed } from '@/foundation/values/json-values'
import type { PinAnswer } from '@/platform/host'

export const MAX_MINIPROG_SHORTCUTS = 4

export interface MiniprogShortcut {
  pkg: string
  name: string
}

/** What the screens can do with the shortcuts of whoever is signed in. */
export interface MiniprogShortcutsApi {
  isShortcut: (pkg: string) => boolean
  canAddMore: boolean
  maxCount: number
  onToggleShortcut: (app: MiniprogShortcut) => { added: boolean; limitReached: boolean }
  /** Android only. */
  onPinToHomeScreen?: (app: MiniprogShortcut) => Promise<PinAnswer>
}

const shortcutStorageKey = (userKey: string) => `orbel.mobile.miniprog.shortcuts.v1:${userKey}`

const changes = new Listeners()

/** Called after a change of any user's list. */
export const onMiniprogShortcutsChanged = changes.add

/** `userKey` is null while nobody is signed in; then there are no shortcuts. */
export function readMiniprogShortcuts(userKey: string | null): MiniprogShortcut[] {
  if (!userKey) return []
  const shortcuts = new Map<string, MiniprogShortcut>()
  for (const entry of asList(readLocalJson(shortcutStorageKey(userKey)))) {
    const pkg = nonEmptyTrimmed(asPlainObject(entry)?.pkg)
    // The first entry of a package wins, and its place in the order is kept.
    if (!pkg || shortcuts.has(pkg)) continue
    shortcuts.set(pkg, { pkg, name: nonEmptyTrimmed(asPlainObject(entry)?.name) ?? pkg })
    // Counted after the filtering, so unusable entries and duplicates take up no place.
    if (shortcuts.size === MAX_MINIPROG_SHORTCUTS) break
  }
  return [...shortcuts.values()]
}

function writeMiniprogShortcuts(
  userKey: string | null,
  shortcuts: MiniprogShortcut[],
): MiniprogShortcut[] {
  if (!userKey) return []
  const kept = shortcuts.slice(0, MAX_MINIPROG_SHORTCUTS)
  writeLocal(shortcutStorageKey(userKey), JSON.stringify(kept))
  // Comes after the write, so that a listener that reads the list again finds the new one.
  changes.notify()
  return kept
}

export function toggleMiniprogShortcut(
  userKey: string | null,
  { pkg, name }: MiniprogShortcut,
): { items: MiniprogShortcut[]; added: boolean; limitReached: boolean } {
  const items = readMiniprogShortcuts(userKey)
  const others = items.filter((shortcut) => shortcut.pkg !== pkg)
  // Removal is tried before the limit is checked; otherwise nothing could be taken out of a full
  // list.
  if (others.length < items.length) {
    const left = writeMiniprogShortcuts(userKey, others)
    return { items: left, added: false, limitReached: false }
  }
  if (items.length >= MAX_MINIPROG_SHORTCUTS) return { items, added: false, limitReached: true }
  const extended = writeMiniprogShortcuts(userKey, [...items, { pkg, name: name || pkg }])
  // With nobody signed in the write returns an empty list, so `added` is false although no limit
  // was reached.
  return { items: extended, added: extended.length > 0, limitReached: false }
}
