import type { SentWords } from '@/client/cloud-turn/failed-sends'
import { readLocal, removeLocal } from '@/foundation/state/local-store'
import type { Store } from '@/foundation/state/store'
import { asText, parseJson } from '@/foundation/values/json-values'
import { listOf, nonEmptyText, orElse, recordReader } from '@/foundation/values/record-reader'
import { profileRoot } from '@/vault/accounts/account-storage-layout'
import { KeptText } from '@/vault/files/kept-text'
import { scanTextForSecrets } from '../paste-guard/secret-scan'
import { appendLine } from './composer-state'

/** Each letter by itself would keep a slow phone busy. */
const PAUSE_MS = 100

/** Storage can be busy with thousands of notes, and a message must not wait for all of them. */
const LONGEST_WAIT_MS = 1000

export interface Draft<Image> {
  draft: string
  images: Image[]
}

const readWords = recordReader<{ draft: string; sent: SentWords[] }>(
  {
    draft: orElse(asText, ''),
    sent: orElse(
      listOf(
        recordReader<SentWords>(
          { text: nonEmptyText, sentAt: nonEmptyText },
          { sessionId: asText, afterId: asText, editedId: asText },
        ),
      ),
      [],
    ),
  },
  {},
)

/** Words that look like a password or a key never reach the storage. */
const isHarmless = (text: string) => scanTextForSecrets(text).length === 0

/**
 * What an account has written and no saved chat holds yet: the draft, and what was just sent. It
 * outlives every end of the app; pictures only the screen.
 */
export class KeptWords {
  private written: Draft<unknown> = { draft: '', images: [] }
  private readonly sent = new Set<SentWords>()
  /** Nobody knows yet what became of them: the app ended, or their account was signed out. */
  private leftOver: SentWords[] = []
  private shown: Store<Draft<unknown>> | undefined
  private stopFollowing = () => {}
  private readonly text: KeptText
  private readonly whenRead: Promise<void>
  private isRead = false
  private lastWrite: Promise<void>
  private nextWrite: Promise<void> | undefined
  private timer: ReturnType<typeof setTimeout> | undefined

  constructor(place: 'chat' | 'computer', account: string) {
    const path = `${profileRoot(account)}/${place}-words.json`
    this.text = new KeptText(`orbel.mobile.${place}.words__${account}`, path)
    this.whenRead = this.read(`orbel.mobile.${place}.draft__${account}`)
    this.lastWrite = this.whenRead
  }

  /**
   * Shows the draft, and follows it until another screen shows it: who speaks and leaves finds the last
   * words there, though they came when the screen was gone.
   */
  follow<Image>(composer: Store<Draft<Image>>): void {
    const store = composer as Store<Draft<unknown>>
    void this.whenRead.then(() => {
      this.stopFollowing()
      const { draft, images } = store.get()
      const isShown = draft === this.written.draft && images === this.written.images
      if (!isShown) {
        store.set({
          // The user may have begun to write before the file was read.
          draft: appendLine(this.written.draft, draft),
          images: [...this.written.images, ...images],
        })
      }
      this.shown = store
      this.take(store.get())
      this.stopFollowing = store.subscribe(() => this.take(store.get()))
    })
  }

  /**
   * To be called before the message goes anywhere: ends when its words are kept beside what is left
   * of the draft.
   */
  async send(words: SentWords, draft: string): Promise<void> {
    this.sent.add(words)
    this.written = { ...this.written, draft }
    await this.writeSoon()
  }

  /** Its place among the messages is known now. */
  async moveTo(words: SentWords, place: Pick<SentWords, 'sessionId' | 'afterId'>): Promise<void> {
    Object.assign(words, place)
    await this.writeSoon()
  }

  /**
   * What could not be sent goes before anything written since, also while no screen shows the draft.
   * `sent` is how it was kept until now: what is not, has been given back or given up.
   */
  giveBack(text: string, images: unknown[] = [], sent?: SentWords): void {
    if (sent && !this.sent.delete(sent)) return
    const { draft, images: others } = this.written
    this.written = { draft: appendLine(text, draft), images: [...images, ...others] }
    this.shown?.set(this.written)
    void this.write()
  }

  /** False once they are forgotten or given back. */
  holds(words: SentWords): boolean {
    return this.sent.has(words)
  }

  /** A saved chat holds the message. */
  forget(words: SentWords): void {
    if (this.sent.delete(words)) void this.write()
  }

  /** Their account has been signed out: whether they have arrived shows when it is back. */
  leaveOver(words: SentWords): void {
    if (this.sent.has(words)) this.leftOver.push(words)
  }

  /** Those left over go to who takes them, or back into the draft. */
  async returnLeftOver(isTaken: (words: SentWords) => Promise<boolean>): Promise<void> {
    await this.whenRead
    for (const words of this.leftOver.splice(0)) {
      if (await isTaken(words)) this.forget(words)
      else this.giveBack(words.text, [], words)
    }
  }

  /** For a page that is about to leave. */
  keepAtOnce(): void {
    if (this.isRead) this.text.keepAtOnce(this.toText())
  }

  private async read(formerDraftKey: string): Promise<void> {
    const kept = readWords(parseJson((await this.text.read().catch(() => null)) ?? ''))
    const draft = kept?.draft ?? readLocal(formerDraftKey) ?? ''
    // Something may have been given back before the file was read.
    this.written = { ...this.written, draft: appendLine(draft, this.written.draft) }
    this.leftOver = kept?.sent ?? []
    for (const words of this.leftOver) this.sent.add(words)
    if (!kept && this.written.draft) await this.text.keep(this.toText()).catch(() => undefined)
    removeLocal(formerDraftKey)
    this.isRead = true
  }

  private take({ draft, images }: Draft<unknown>): void {
    if (draft === this.written.draft && images === this.written.images) return
    this.written = { draft, images }
    this.timer ??= setTimeout(() => void this.write(), PAUSE_MS)
  }

  /** Ends when everything is kept as it is now. What is asked for until a write begins shares it. */
  private write(): Promise<void> {
    clearTimeout(this.timer)
    this.timer = undefined
    this.nextWrite ??= this.lastWrite.then(async () => {
      this.nextWrite = undefined
      await this.text
        .keep(this.toText())
        .catch((error) => console.warn('[Chat] The draft is not kept:', error))
    })
    this.lastWrite = this.nextWrite
    return this.nextWrite
  }

  private async writeSoon(): Promise<void> {
    const limit = new Promise((resolve) => setTimeout(resolve, LONGEST_WAIT_MS))
    await Promise.race([this.write(), limit])
  }

  private toText(): string {
    const draft = isHarmless(this.written.draft) ? this.written.draft : ''
    const sent = [...this.sent].filter(({ text }) => isHarmless(text))
    return JSON.stringify({ draft, sent })
  }
}
