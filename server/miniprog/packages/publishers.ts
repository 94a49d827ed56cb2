import {
  createPrivateKey,
  createPublicKey,
  generateKeyPairSync,
  sign as signWith,
  verify,
} from 'node:crypto'
import type { MiniprogPublisher } from '@/miniprog/service/records'
import type { Account } from '../../account/accounts'
import { ApiError } from '../../core/api-error'
import type { StateFolder } from '../../core/state/state-folder'
import { SecretCipher } from '../../secrets/secret-cipher'

const HANDLE = /^[a-z][a-z0-9-]{1,29}$/
const OFFICIAL = 'official'

export interface Publisher {
  ns: string
  publicKey: string
  sign: (text: string) => string
}

interface PublisherRecord {
  handle: string
  formerHandle?: string
  publicKey: string
  sealedKey: string
}

const namespaceOf = (handle: string) => `u.${handle}`

/** Whether whoever has the key to `publicKey` wrote this text. */
export function isSignatureOf(publicKey: string, text: string, signature = ''): boolean {
  try {
    const key = createPublicKey({
      key: Buffer.from(publicKey, 'base64'),
      format: 'der',
      type: 'spki',
    })
    return verify(null, Buffer.from(text), key, Buffer.from(signature, 'base64'))
  } catch {
    return false
  }
}

/** Each account signs the programs that it gives away, under a name that it may change once. */
export class Publishers {
  private readonly cipher: SecretCipher

  constructor(private readonly state: StateFolder) {
    this.cipher = new SecretCipher(state)
  }

  of(account: Account): Publisher {
    const { handle, ...keys } = this.recordOf(account).value
    return this.publisher(namespaceOf(handle), keys)
  }

  /** Publishes what comes with the server. */
  official(): Publisher {
    return this.publisher('orbel', this.record('miniprog-publisher', () => OFFICIAL).value)
  }

  about(account: Account): MiniprogPublisher {
    const { handle, formerHandle } = this.recordOf(account).value
    return {
      handle,
      namespace: namespaceOf(handle),
      canChange: formerHandle === undefined,
      formerHandle: formerHandle ?? null,
    }
  }

  rename(account: Account, handle: string): void {
    const { value, save } = this.recordOf(account)
    if (value.formerHandle !== undefined) {
      throw new ApiError(409, 'The name was changed once already', 'HANDLE_LOCKED')
    }
    if (!HANDLE.test(handle)) {
      const text = 'A name has 2 to 30 small letters, digits or "-", and begins with a letter'
      throw new ApiError(400, text, 'INVALID_ARGUMENT')
    }
    if (this.isTaken(handle)) throw new ApiError(409, `"${handle}" is taken`, 'HANDLE_TAKEN')
    value.formerHandle = value.handle
    value.handle = handle
    save()
  }

  private recordOf(account: Account) {
    const name = `${account.id}/miniprog-publisher`
    return this.record(name, () => this.freeHandle(account.username))
  }

  /** Saved from the start: with other keys, nobody would know whose the installed programs are. */
  private record(name: string, handle: () => string) {
    const record = this.state.record<PublisherRecord>(name, () => this.create(handle()))
    record.save()
    return record
  }

  private freeHandle(username: string): string {
    const plain = username
      .toLowerCase()
      .replace(/[^a-z0-9-]/g, '')
      .replace(/^[^a-z]+/, '')
    const wanted = HANDLE.test(plain) ? plain : 'user'
    for (let n = 1; ; n++) {
      const handle = n === 1 ? wanted : `${wanted.slice(0, 24)}-${n}`
      if (!this.isTaken(handle)) return handle
    }
  }

  private isTaken(handle: string): boolean {
    const records = this.state
      .names('')
      .filter((name) => name.endsWith('miniprog-publisher'))
      .map((name) => this.state.find<PublisherRecord>(name)?.value)
    return handle === OFFICIAL || records.some((record) => record?.handle === handle)
  }

  private create(handle: string): PublisherRecord {
    const { publicKey, privateKey } = generateKeyPairSync('ed25519')
    return {
      handle,
      publicKey: publicKey.export({ format: 'der', type: 'spki' }).toString('base64'),
      sealedKey: this.cipher.seal(privateKey.export({ format: 'pem', type: 'pkcs8' }).toString()),
    }
  }

  private publisher(
    ns: string,
    { publicKey, sealedKey }: Pick<PublisherRecord, 'publicKey' | 'sealedKey'>,
  ): Publisher {
    const key = createPrivateKey(this.cipher.open(sealedKey))
    return {
      ns,
      publicKey,
      sign: (text) => signWith(null, Buffer.from(text), key).toString('base64'),
    }
  }
}
