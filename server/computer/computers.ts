/*
 * Turns the host records of an account into simulated hosts and keeps these along with their
 * passwords. Hosts are made when an account is first asked for and stay the same objects
 * afterwards, so callers that come through computersOf share their state. The news of each host
 * goes out through one list of listeners, with the account and the host added.
 */
import { Listeners } from '@/foundation/state/listeners'
import type { Account } from '../account/accounts'
import type { ServerCore } from '../core/server-core'
import { ownKey } from '../core/state/own-key'
import { AccessPassword } from './access-password'
import type { HostRecord } from './host/host-record'
import { HostTurns } from './host/host-turns'
import { type HostNews, SimulatedHost } from './host/simulated-host'

/**
 * The prefix of an account's records: of lists the names under it, and plantComputer appends a
 * name to it.
 */
const folderOf = (account: Account) => `${account.id}/computers/`

/** The simulated computers of every account; they are there as long as the server runs. */
class Computers {
  readonly news = new Listeners<{ account: Account; host: SimulatedHost; news: HostNews }>()
  private readonly hosts = new Map<string, SimulatedHost[]>()
  /**
   * The host object itself is the key, which works because of keeps returning the same ones.
   */
  private readonly passwords = new Map<SimulatedHost, AccessPassword>()

  constructor(private readonly core: ServerCore) {}

  /**
   * The names are read once per account, so plantComputer has to run before the first call for
   * that account.
   */
  of(account: Account): SimulatedHost[] {
    const known = this.hosts.get(account.id)
    if (known) return known
    const { state } = this.core
    const hosts = state.names(folderOf(account)).flatMap((name) => {
      const record = state.find<HostRecord>(name)
      // A name without a record gives no host, as flatMap drops the empty list.
      if (!record) return []
      const host = new SimulatedHost(record, (host) => new HostTurns(this.core, account.id, host))
      host.news.add((news) => this.news.notify({ account, host, news }))
      return host
    })
    this.hosts.set(account.id, hosts)
    return hosts
  }

  passwordOf(host: SimulatedHost): AccessPassword | undefined {
    if (!host.record.hasPassword) return undefined
    const known = this.passwords.get(host)
    // The demo password applies until another is set. setPassword remembers the result, so the
    // slow key derivation isn't started again at each call.
    return known ?? this.setPassword(host, this.core.settings.demoPassword)
  }

  /**
   * Takes the place of an earlier AccessPassword, whose open challenges, wrong tries and lock go
   * with it.
   */
  setPassword(host: SimulatedHost, password: string): AccessPassword {
    const saltKey = ownKey(this.core.state, 'computer-salt-key')
    const made = new AccessPassword(host.record.deviceId, password, saltKey)
    this.passwords.set(host, made)
    return made
  }
}

/**
 * Held weakly, so that a core no longer in use can be collected together with its computers; each
 * core has its own.
 */
const known = new WeakMap<ServerCore, Computers>()

/** The same ones for all areas. */
export function computersOf(core: ServerCore): Computers {
  const computers = known.get(core) ?? new Computers(core)
  known.set(core, computers)
  return computers
}

/** Gives an account a computer, unless it has it. */
export function plantComputer(
  { state }: Pick<ServerCore, 'state'>,
  account: Account,
  record: () => HostRecord,
  name: string,
): void {
  state.record(folderOf(account) + name, record).save()
}

export type { Computers }
