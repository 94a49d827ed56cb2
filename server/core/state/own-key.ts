import { randomBytes } from 'node:crypto'
import type { StateFolder } from './state-folder'

/** A key of 32 bytes that the server makes for itself once and keeps. */
export function ownKey(state: StateFolder, name: string): Buffer {
  const known = state.find<{ key: string }>(name)
  const record = known ?? state.record(name, () => ({ key: randomBytes(32).toString('base64') }))
  // What is locked with it would be lost with it.
  if (!known) record.saveNow()
  return Buffer.from(record.value.key, 'base64')
}
