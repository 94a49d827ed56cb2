import { fromBase64, toBase64 } from '../base64'
import { type AskedChange, onlyOnce } from './file-changes'
import { newContentId } from './file-records'

/** For this moment only: no copy of the local storage may bring it back later. */
export const LEFT_CHANGES_KEY = 'orbel_left_changes'
/** Browsers give a site 2.5 million characters, and drafts need theirs. */
const MOST_CHARS = 1_000_000

/**
 * What is still to be done when the user leaves a page: the next one does it. Of all that keeps
 * something, only local storage takes it at once.
 */
export class LeftChanges {
  readonly page = newContentId()
  private changes: AskedChange[] = []
  private isFull = false

  /** From now on this page may leave something, and those before it, asleep perhaps, no more. */
  takeOver(): AskedChange[] {
    const { changes } = read()
    this.changes = []
    write({ page: this.page, changes })
    return changes
  }

  /** Whether this page may go on: all that it left is here, and no other has had the files since. */
  areStillOurs(): boolean {
    return !this.isFull && read().page === this.page
  }

  /**
   * Says whether the next page will do it. That gets what was asked for up to some moment, as after a
   * sudden end: never something later without what came before it.
   */
  add(change: AskedChange): boolean {
    if (this.isFull) return false
    this.changes.push(onlyOnce(change))
    this.isFull = !this.keep()
    if (this.isFull) this.changes.pop()
    return !this.isFull
  }

  keep(): boolean {
    return read().page === this.page && write({ page: this.page, changes: this.changes })
  }
}

interface Left {
  page?: string
  changes: AskedChange[]
}

function read(): Left {
  try {
    const text = localStorage.getItem(LEFT_CHANGES_KEY)
    return text ? JSON.parse(text, bytesFromText) : { changes: [] }
  } catch {
    return { changes: [] }
  }
}

function write(left: Left): boolean {
  try {
    const text = JSON.stringify(left, bytesToText)
    if (text.length > MOST_CHARS) return false
    localStorage.setItem(LEFT_CHANGES_KEY, text)
    return true
  } catch {
    return false
  }
}

const bytesToText = (_key: string, value: unknown) =>
  value instanceof ArrayBuffer ? { base64: toBase64(new Uint8Array(value)) } : value

const bytesFromText = (_key: string, value: { base64?: string } | null) =>
  value?.base64 === undefined ? value : fromBase64(value.base64).buffer
