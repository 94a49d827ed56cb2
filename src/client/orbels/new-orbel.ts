import type { CloudOrbelCatalog } from '@/api/orbels/cloud-orbel-catalog'
import type { StyleTrait } from '@/api/orbels/cloud-orbel-records'
import type { NewCloudOrbel } from '@/api/orbels/cloud-orbels'
import { Listeners } from '@/foundation/state/listeners'
import { createStore } from '@/foundation/state/store'
import type { Account } from '../account/account'
import type { OrbelLifecycleMembers } from './orbel-lifecycle'

/** What the user has chosen so far for an orbel that is yet to be made. */
export interface OrbelDraft {
  /** What there is to choose from. */
  catalog: CloudOrbelCatalog
  name: string
  face: 'figure' | 'portrait'
  figureId: string
  portraitId: string
  templateId: string
  soul: string
  styleTraits: StyleTrait[]
  skillIds: string[]
  timersEnabled: boolean
}

interface NewOrbelState {
  /** Absent until it is known what there is to choose from. */
  draft: OrbelDraft | null
  /** The server has been asked for it, and has not answered. */
  isSummoned: boolean
  /** Why it could not be made. */
  error: unknown
}

const NOTHING: NewOrbelState = { draft: null, isSummoned: false, error: null }

/**
 * The orbel that the user is about to have. It outlives the screens: whoever leaves the form finds it
 * again as it was, and a request that takes its time is not made twice.
 */
export class NewOrbel {
  readonly store = createStore(NOTHING)
  private readonly outcomes = new Listeners<string | null>()
  private profile: string
  private summons = 0

  constructor(
    account: Pick<Account, 'onChange' | 'profileId'>,
    private readonly create: OrbelLifecycleMembers['createCloudOrbel'],
  ) {
    this.profile = account.profileId
    account.onChange(() => {
      if (account.profileId === this.profile) return
      this.profile = account.profileId
      this.discard()
    })
  }

  /** Hears the id of the new orbel's home chat, or null when it could not be made. */
  readonly onOutcome = this.outcomes.add

  /** Forgets it, and does not wait for an answer any more. */
  discard(): void {
    this.summons += 1
    this.store.set(NOTHING)
  }

  async summon(wish: NewCloudOrbel): Promise<void> {
    if (this.store.get().isSummoned) return
    this.summons += 1
    const { summons } = this
    this.store.set({ isSummoned: true, error: null })
    try {
      const { session } = await this.create(wish)
      if (summons !== this.summons) return
      this.outcomes.notify(session.id)
      this.discard()
    } catch (error) {
      if (summons !== this.summons) return
      this.store.set({ isSummoned: false, error })
      this.outcomes.notify(null)
    }
  }
}
