import { parseJson } from '../values/json-values'
import { Listeners } from './listeners'

/** The browser's local storage, which may be missing, full or forbidden: none of these calls fails. */

/** Told after each change. */
export const localChanges = new Listeners()

export function readLocal(key: string): string | null {
  try {
    return globalThis.localStorage?.getItem(key) ?? null
  } catch {
    return null
  }
}

/** The parsed JSON value; undefined when there is none or it cannot be read. */
export function readLocalJson(key: string): unknown {
  const text = readLocal(key)
  return text === null ? undefined : parseJson(text)
}

/** Says whether the value is now stored. */
export function writeLocal(key: string, value: string): boolean {
  try {
    if (!globalThis.localStorage) return false
    if (globalThis.localStorage.getItem(key) === value) return true
    globalThis.localStorage.setItem(key, value)
    localChanges.notifyEach()
    return true
  } catch {
    return false
  }
}

export function removeLocal(key: string): void {
  try {
    if (readLocal(key) === null) return
    globalThis.localStorage.removeItem(key)
    localChanges.notifyEach()
  } catch {
    // Nothing that could be removed is reachable either.
  }
}
