import { takeTurns } from '@/foundation/async/take-turns'
import { asList, parseJson } from '@/foundation/values/json-values'
import { scanTextForSecrets } from '@/talk/paste-guard/secret-scan'
import { profileRoot } from '@/vault/accounts/account-storage-layout'
import { readDataTextFile, writeDataTextFile } from '@/vault/files/data-text-files'
import type { ComputerCore } from '../screen/computer-core'
import type { OutgoingTurn } from './outbox'

/** One file is not written twice at a time. */
const inTurn = takeTurns(1)

/** Of this run, by file: a disk may be full. */
const latest = new Map<string, OutgoingTurn[]>()

/** Words that look like a password or a key never reach a file. */
const isHarmless = ({ content }: OutgoingTurn) => scanTextForSecrets(content).length === 0

/** The server has the images; their previews end with the page. */
const withoutPreviews = (outbox: readonly OutgoingTurn[]): OutgoingTurn[] =>
  outbox.map((turn) => ({ ...turn, pickedImages: [] }))

/** What only the page's own storage may have. */
export const keptFromFiles = (outbox: readonly OutgoingTurn[]): OutgoingTurn[] =>
  withoutPreviews(outbox.filter((turn) => !isHarmless(turn)))

/** For each file, how to stop following the screen that it was kept for last. */
const stopFollowing = new Map<string, () => void>()

/**
 * Keeps in a file what no computer has taken yet, for a phone that ends the app forgets what the page
 * had stored, and another tab may have changed it since. `onLeftOver` gets what was left there last.
 * Goes on until another screen follows: the last words of a spoken message may come when its own has gone.
 */
export function keepOutbox(
  { store }: Pick<ComputerCore, 'store'>,
  account: string | null,
  onLeftOver: (turns: OutgoingTurn[]) => void,
): void {
  const path = `${profileRoot(account)}/computer-outbox.json`
  void inTurn(() => readDataTextFile(path)).then((text) => {
    stopFollowing.get(path)?.()
    let written = text ?? '[]'
    onLeftOver(latest.get(path) ?? (asList(parseJson(written)) as OutgoingTurn[]))

    let known: OutgoingTurn[] | undefined
    const keep = () => {
      const { outbox } = store.get()
      // Most news is of a growing reply.
      if (outbox === known) return
      known = outbox
      latest.set(path, withoutPreviews(outbox))
      const text = JSON.stringify(withoutPreviews(outbox.filter(isHarmless)))
      if (text === written) return
      written = text
      inTurn(() => writeDataTextFile(path, text)).catch((error) =>
        console.warn('[Computer] What waits for a computer is not kept:', error),
      )
    }
    keep()
    stopFollowing.set(path, store.subscribe(keep))
  })
}
