import { randomBytes } from 'node:crypto'
import type { StateFolder } from './state-folder'

/** A key of 32 bytes that the server makes for itself once and keeps. */
export function ownKey(state: StateFolder, name: string): Buffer {
  const record = state.record(name, () => ({ key: randomBytes(32).toString('base64') }))
  record.save()
  return Buffer.from(record.value.key, 'base64')
}
