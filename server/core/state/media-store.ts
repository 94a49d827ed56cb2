import { createHash } from 'node:crypto'
import type { StateFolder } from './state-folder'

export interface MediaFile {
  bytes: Uint8Array<ArrayBuffer>
  mimeType: string
  fileName?: string
}

type MediaRow = Omit<MediaFile, 'bytes'> & { ref: string }

/** The files that refs such as `orbel://private/v1/chat/…` name, apart for each account. */
export class MediaStore {
  constructor(private readonly state: StateFolder) {
    for (const name of state.names('')) if (/^[^/]+\/media$/.test(name)) this.adoptIndex(name)
  }

  put(accountId: string, ref: string, { bytes, ...about }: MediaFile): void {
    this.state.writeFile(pathOf(accountId, ref), bytes)
    this.state.rows.put(rowOf(accountId, ref), { ref, ...about } satisfies MediaRow)
  }

  find(accountId: string, ref: string): MediaFile | undefined {
    const row = this.state.rows.get<MediaRow>(rowOf(accountId, ref))
    const bytes = row && this.state.readFile(pathOf(accountId, ref))
    if (!bytes) return undefined
    const { ref: _, ...about } = row
    return { ...about, bytes }
  }

  /** Removes the file of this ref and of all refs below it. */
  remove(accountId: string, ref: string): void {
    const { rows } = this.state
    const below = [...rows.startingWith<MediaRow>(`${rowOf(accountId, ref)}/`)]
    for (const known of [ref, ...below.map(([, row]) => row.ref)]) {
      rows.remove(rowOf(accountId, known))
      this.state.remove(pathOf(accountId, known))
    }
  }

  /** Earlier servers kept one record of all files of an account. */
  private adoptIndex(name: string): void {
    const accountId = name.slice(0, name.indexOf('/'))
    const index = this.state.find<Record<string, Omit<MediaFile, 'bytes'>>>(name)?.value ?? {}
    this.state.rows.atomically(() => {
      for (const [ref, about] of Object.entries(index)) {
        this.state.rows.put(rowOf(accountId, ref), { ref, ...about })
      }
    })
    this.state.removeRecord(name)
  }
}

const rowOf = (accountId: string, ref: string) => `${accountId}/media-files/${ref}`

const pathOf = (accountId: string, ref: string) =>
  `${accountId}/media/${createHash('sha256').update(ref).digest('hex')}`
