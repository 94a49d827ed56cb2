import { createHash } from 'node:crypto'
import type { StateFolder } from './state-folder'

export interface MediaFile {
  bytes: Uint8Array<ArrayBuffer>
  mimeType: string
  fileName?: string
}

type MediaIndex = Record<string, Omit<MediaFile, 'bytes'>>

/** The files that refs such as `orbel://private/v1/chat/…` name, apart for each account. */
export class MediaStore {
  constructor(private readonly state: StateFolder) {}

  put(accountId: string, ref: string, { bytes, ...about }: MediaFile): void {
    this.state.writeFile(pathOf(accountId, ref), bytes)
    const index = this.indexOf(accountId)
    index.value[ref] = about
    index.save()
  }

  find(accountId: string, ref: string): MediaFile | undefined {
    const about = this.indexOf(accountId).value[ref]
    const bytes = about && this.state.readFile(pathOf(accountId, ref))
    return bytes && { ...about, bytes }
  }

  /** Removes the file of this ref and of all refs below it. */
  remove(accountId: string, ref: string): void {
    const index = this.indexOf(accountId)
    for (const known of Object.keys(index.value)) {
      if (known !== ref && !known.startsWith(`${ref}/`)) continue
      delete index.value[known]
      this.state.remove(pathOf(accountId, known))
    }
    index.save()
  }

  private indexOf(accountId: string) {
    return this.state.record<MediaIndex>(`${accountId}/media`, () => ({}))
  }
}

const pathOf = (accountId: string, ref: string) =>
  `${accountId}/media/${createHash('sha256').update(ref).digest('hex')}`
