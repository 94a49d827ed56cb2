import { createHash, randomBytes, randomUUID } from 'node:crypto'
import type { Context } from 'hono'
import type { DeviceRegistration } from '@/api/account/device-identity'
import { Listeners } from '@/foundation/state/listeners'
import { resolveTimezoneOffset } from '@/foundation/time/zoned-time'
import { ApiError } from '../core/api-error'
import type { StateFolder, StateRecord } from '../core/state/state-folder'
import { hashPassword, isPasswordOf } from './password-hash'

const TOKEN_LIFETIME_MS = 90 * 24 * 60 * 60 * 1000

export interface Credits {
  monthly: number
  permanent: number
}

export interface Account {
  id: string
  username: string
  passwordHash: string
  email?: string
  phone?: string
  /** `direct` accounts have local chats only. */
  mode: 'proxy' | 'direct'
  credits: Credits
  /** The owner of the e-mail address has not opened the link yet. */
  needsActivation?: true
  /** Where the account's devices were last seen, such as `Asia/Shanghai`. */
  timezone?: string
  createdAt: string
}

/** One device that signed in. Its secrets are kept as hashes only. */
export interface Login {
  accountId: string
  deviceId: string
  tokenHash: string
  modelKeyHash: string
  expiresAt: string
  device: DeviceRegistration
}

interface LoginSecrets {
  accessToken: string
  accessTokenExpiresAt: string
  modelKey: string
}

interface NewAccount extends Pick<Account, 'username' | 'email' | 'phone' | 'needsActivation'> {
  password: string
  mode?: Account['mode']
}

/** Adds a member to the answers of sign-in and refresh. */
type AccountFact = (account: Account, c: Context) => unknown

const hashOf = (secret: string) => createHash('sha256').update(secret).digest('hex')
const newSecret = (prefix: string) => `${prefix}-${randomBytes(32).toString('base64url')}`
const roundCredits = (credits: number) => Math.round(credits * 100) / 100
const sameText = (a: string | undefined, b: string) => a?.toLowerCase() === b.toLowerCase()

/** Its owner could be taken for somebody else. */
const LOOKS_LIKE_CONTACT = /@|^[+\d\s()-]+$/

/** Checked when there is no account of a name, so that it takes as long. */
const NOBODYS_PASSWORD = hashPassword(randomUUID())

export class Accounts {
  private readonly accounts: StateRecord<Account[]>
  private readonly logins: StateRecord<Login[]>
  private readonly facts = new Map<string, AccountFact>()
  private readonly droppedLogins = new Listeners<Login>()
  /** Tells of sign-ins that count no more. */
  readonly onDropped = this.droppedLogins.add

  constructor(private readonly state: StateFolder) {
    this.accounts = state.record<Account[]>('accounts', () => [])
    this.logins = state.record<Login[]>('logins', () => [])
  }

  /** Areas tell here what they add to the account's record, such as `avatar` or `storage`. */
  addFact(name: string, fact: AccountFact): void {
    this.facts.set(name, fact)
  }

  factsOf(account: Account, c: Context): Record<string, unknown> {
    return Object.fromEntries([...this.facts].map(([name, fact]) => [name, fact(account, c)]))
  }

  all(): readonly Account[] {
    return this.accounts.value
  }

  /** Finds an account by its username, e-mail address or phone number. */
  find(name: string): Account | undefined {
    return this.accounts.value.find(
      (account) =>
        sameText(account.username, name) || sameText(account.email, name) || account.phone === name,
    )
  }

  /** A username may look like anything, a number is proven by its owner. */
  findByPhone(phone: string): Account | undefined {
    return this.accounts.value.find((account) => account.phone === phone)
  }

  async create({ password, mode = 'proxy', ...about }: NewAccount): Promise<Account> {
    if (LOOKS_LIKE_CONTACT.test(about.username)) {
      const text = 'A username must not look like a phone number or an e-mail address'
      throw new ApiError(400, text, 'USERNAME_INVALID')
    }
    const passwordHash = await hashPassword(password)
    for (const name of [about.username, about.email, about.phone]) {
      if (name && this.find(name)) throw new ApiError(409, `"${name}" is taken`, 'ACCOUNT_EXISTS')
    }
    const account: Account = {
      id: randomUUID(),
      ...about,
      passwordHash,
      mode,
      credits: { monthly: 500, permanent: 100 },
      createdAt: new Date().toISOString(),
    }
    this.accounts.value.push(account)
    try {
      this.accounts.saveNow()
    } catch (error) {
      // Else the next try would find the name taken.
      this.accounts.value.pop()
      throw error
    }
    return account
  }

  async checkPassword(name: string, password: string): Promise<Account | undefined> {
    const account = this.find(name)
    const hash = account?.passwordHash ?? (await NOBODYS_PASSWORD)
    return (await isPasswordOf(hash, password)) ? account : undefined
  }

  async changePassword(account: Account, password: string): Promise<void> {
    account.passwordHash = await hashPassword(password)
    this.accounts.save()
  }

  activate(account: Account): void {
    delete account.needsActivation
    this.accounts.save()
  }

  addCredits(account: Account, kind: keyof Credits, amount: number): void {
    account.credits[kind] = roundCredits(account.credits[kind] + amount)
    this.accounts.save()
  }

  /** Monthly credits go first. An empty balance stops nobody here: the model is the user's own. */
  spendCredits(account: Account, amount: number): void {
    const { monthly, permanent } = account.credits
    const fromMonthly = Math.min(monthly, amount)
    account.credits = {
      monthly: roundCredits(monthly - fromMonthly),
      permanent: roundCredits(Math.max(0, permanent - (amount - fromMonthly))),
    }
    this.accounts.save()
  }

  /** Signs a device in; an earlier sign-in of the same device ends. */
  signIn(account: Account, device: DeviceRegistration): LoginSecrets {
    const { deviceId } = device
    const accessToken = newSecret('orbel')
    const modelKey = newSecret('sk')
    const accessTokenExpiresAt = new Date(Date.now() + TOKEN_LIFETIME_MS).toISOString()
    const now = new Date().toISOString()
    this.dropLogins(
      (login) =>
        login.expiresAt < now || (login.accountId === account.id && login.deviceId === deviceId),
    )
    this.logins.value.push({
      accountId: account.id,
      deviceId,
      device,
      tokenHash: hashOf(accessToken),
      modelKeyHash: hashOf(modelKey),
      expiresAt: accessTokenExpiresAt,
    })
    this.logins.save()
    return { accessToken, accessTokenExpiresAt, modelKey }
  }

  /** The account and device of an access token. */
  authenticate(token: string | undefined): { account: Account; login: Login } {
    if (!token) throw new ApiError(401, 'Sign in first', 'AUTH_MISSING')
    const hash = hashOf(token)
    return this.admit(this.logins.value.find((login) => login.tokenHash === hash))
  }

  /** Like `authenticate`, for the model proxy, which takes the model key too. */
  authenticateModelCall(secret: string | undefined): { account: Account; login: Login } {
    const hash = hashOf(secret ?? '')
    const login = this.logins.value.find((known) => known.modelKeyHash === hash)
    return login ? this.admit(login) : this.authenticate(secret)
  }

  describeDevice(login: Login, device: DeviceRegistration): void {
    login.device = device
    this.logins.save()
  }

  rememberTimezone(account: Account, timezone: string | undefined): void {
    if (!timezone || timezone === account.timezone) return
    account.timezone = resolveTimezoneOffset(timezone).tz
    this.accounts.save()
  }

  /** Removes the account with everything that is stored for it. */
  remove(account: Account): void {
    this.accounts.value.splice(this.accounts.value.indexOf(account), 1)
    this.accounts.save()
    this.dropLogins((login) => login.accountId === account.id)
    this.state.remove(account.id)
  }

  private admit(login: Login | undefined): { account: Account; login: Login } {
    const account = this.accounts.value.find(({ id }) => id === login?.accountId)
    if (!login || !account) throw new ApiError(401, 'Sign in again', 'AUTH_INVALID')
    if (Date.parse(login.expiresAt) < Date.now()) {
      throw new ApiError(401, 'This sign-in has expired', 'AUTH_EXPIRED')
    }
    return { account, login }
  }

  private dropLogins(isDropped: (login: Login) => boolean): void {
    const { value } = this.logins
    const dropped = value.filter(isDropped)
    value.splice(0, value.length, ...value.filter((login) => !dropped.includes(login)))
    this.logins.save()
    for (const login of dropped) this.droppedLogins.notify(login)
  }
}
