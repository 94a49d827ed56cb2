import { fetchMemoryCardItems } from '@/api/memory/memory-cards'
import { cardPrompt } from '@/engine/card-prompt'
import { abortableSleep } from '@/foundation/async/until-aborted'
import type { Account } from '../account/account'
import type { KnownOrbels } from '../orbels/orbel-roster'

/** A message waits no longer for the cards: those that were read last do. */
const PATIENCE_MS = 3000

/** What agents on this device read of the cards about the user, as they are now. */
export function userCards(
  account: Pick<Account, 'cloudAuth' | 'epoch'>,
  listedOrbels: () => KnownOrbels,
): (signal: AbortSignal) => Promise<string | undefined> {
  let last: { epoch: number; text?: string } | undefined

  async function read(): Promise<void> {
    const auth = account.cloudAuth()
    const { epoch } = account
    if (!auth) return
    const cards = await fetchMemoryCardItems(auth)
    if (epoch !== account.epoch) return
    const { orbels, butler } = listedOrbels()
    const sharing = butler ? [...orbels, butler.orbel] : orbels
    last = { epoch, text: cardPrompt(cards, sharing, undefined) }
  }

  return async (signal) => {
    await Promise.race([read(), abortableSleep(PATIENCE_MS, signal)]).catch(() => {})
    return last?.epoch === account.epoch ? last.text : undefined
  }
}
