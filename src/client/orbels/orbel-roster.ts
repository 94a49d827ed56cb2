import { type CloudButlerState, fetchCloudButler } from '@/api/orbels/cloud-butler'
import { type CloudOrbelRecord, isCloudButlerSummary } from '@/api/orbels/cloud-orbel-records'
import { fetchAllCloudOrbels } from '@/api/orbels/cloud-orbels'
import { readLocalJson, writeLocal } from '@/foundation/state/local-store'
import { createStore } from '@/foundation/state/store'
import { asPlainObject } from '@/foundation/values/json-values'
import type { Account } from '../account/account'
import type { Appearance } from '../settings/appearance'

/** The orbels of the account, as far as they are loaded. */
export interface KnownOrbels {
  orbels: CloudOrbelRecord[]
  butler: CloudButlerState | null
}

export interface ListedOrbels extends KnownOrbels {
  /** False until there are orbels to show, or it is certain why there are none. */
  loaded: boolean
  /** Why nothing could be loaded. */
  error: unknown
}

const NOTHING: ListedOrbels = { orbels: [], butler: null, loaded: false, error: null }

/** The account's orbels: from the device at once, then as the server tells of them. */
export class OrbelRoster {
  readonly store = createStore(NOTHING)
  private profile: string | null = null
  private loading: Promise<boolean> | undefined
  /** How often somebody has changed an orbel. */
  private changes = 0

  constructor(
    private readonly account: Pick<Account, 'cloudAuth' | 'epoch' | 'onChange' | 'state'>,
    private readonly appearance: Pick<Appearance, 'locale'>,
  ) {
    account.onChange(() => this.followAccount())
    this.followAccount()
  }

  /** Joins the request under way. False when the server did not answer. */
  load(): Promise<boolean> {
    this.loading ??= this.ask().finally(() => {
      this.loading = undefined
    })
    return this.loading
  }

  /** A list may have told of it before the answer that made it came. */
  add(orbel: CloudOrbelRecord): void {
    const others = this.store.get().orbels.filter(({ id }) => id !== orbel.id)
    this.change({ orbels: [...others, orbel] })
  }

  remove(orbelId: string): void {
    this.change({ orbels: this.store.get().orbels.filter(({ id }) => id !== orbelId) })
  }

  /** Takes over what somebody has made of an orbel, or learnt of it. */
  take(orbel: CloudOrbelRecord): void {
    const { orbels, butler } = this.store.get()
    if (butler?.orbel.id === orbel.id) this.change({ butler: { ...butler, orbel } })
    else if (orbel.status === 'archived') this.remove(orbel.id)
    else this.change({ orbels: orbels.map((known) => (known.id === orbel.id ? orbel : known)) })
  }

  takeButler(butler: CloudButlerState): void {
    this.change({ butler })
  }

  private change(news: Partial<KnownOrbels>): void {
    this.changes += 1
    this.show(news)
  }

  private async ask(): Promise<boolean> {
    const auth = this.account.cloudAuth()
    if (!auth) return true
    const { changes } = this
    const { epoch } = this.account
    const inLocale = { locale: this.appearance.locale() }
    try {
      const [listed, known] = await Promise.all([
        fetchAllCloudOrbels(auth, inLocale),
        fetchCloudButler(auth, inLocale).catch(() => null),
      ])
      // The list may be from before the change, or of an account that has left.
      if (changes !== this.changes || epoch !== this.account.epoch) return await this.ask()
      const orbel = listed.find(isCloudButlerSummary)
      const butler = known ?? (orbel ? { orbel, homeSessionId: orbel.homeSessionId } : null)
      this.show({ orbels: listed.filter((other) => !isCloudButlerSummary(other)), butler })
      return true
    } catch (error) {
      if (epoch !== this.account.epoch) return this.ask()
      const { butler, orbels } = this.store.get()
      if (!butler && orbels.length === 0) this.store.set({ loaded: true, error })
      return false
    }
  }

  /** Each poll brings the same list anew: nobody is told of it then. */
  private show(news: Partial<KnownOrbels>): void {
    const { orbels, butler } = this.store.get()
    const next = { orbels, butler, ...news }
    const isSame = JSON.stringify(next) === JSON.stringify({ orbels, butler })
    this.store.set(isSame ? { loaded: true, error: null } : { ...next, loaded: true, error: null })
    if (isSame || this.profile === null) return
    writeLocal(this.profile, JSON.stringify({ ...next, updatedAt: new Date().toISOString() }))
  }

  private followAccount(): void {
    const { user } = this.account.state
    const name = this.account.cloudAuth() && (user?.id || user?.username || 'anon')
    const profile = name ? `orbel-cloud-roster__${name}` : null
    if (profile === this.profile) return
    this.profile = profile
    const stored = profile && asPlainObject(readLocalJson(profile))
    const isKnown = stored && Array.isArray(stored.orbels)
    this.store.set({
      ...NOTHING,
      ...(isKnown && {
        orbels: stored.orbels as CloudOrbelRecord[],
        butler: (stored.butler ?? null) as CloudButlerState | null,
        loaded: true,
      }),
    })
  }
}
