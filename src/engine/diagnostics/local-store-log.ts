import { readLocal, removeLocal, writeLocal } from '@/foundation/state/local-store'
import { utf8ByteLength } from './diagnostic-entries'

/** Adds a line to a log in local storage, which forgets its oldest lines to keep within the limit. */
export function appendToLocalStoreLog(key: string, line: string, maxBytes: number): void {
  const lines = `${readLocal(key) ?? ''}${line}`.split('\n').filter(Boolean)
  const kept: string[] = []
  let bytes = 0
  for (const newest of lines.reverse()) {
    bytes += utf8ByteLength(newest) + 1
    if (bytes > maxBytes && kept.length > 0) break
    kept.unshift(`${newest}\n`)
  }
  if (!writeLocal(key, kept.join(''))) removeLocal(key)
}
