import { randomBytes, randomUUID } from 'node:crypto'
import type { MessageImage } from '@/foundation/records/chat-records'
import type { ReceivedMessage } from '@/foundation/records/message-reader'
import type { Account } from '../account/accounts'
import { keepImages } from '../chats/message-images'
import type { Chat } from '../chats/record'
import { ApiError } from '../core/api-error'
import type { ServerCore } from '../core/server-core'
import type { StateRecord } from '../core/state/state-folder'

/** A copy of a chat as it was when its owner shared it. */
interface Share {
  token: string
  accountId: string
  title: string
  allowFork: boolean
  /** Hidden until somebody has looked at it. */
  underReview: boolean
  messages: ReceivedMessage[]
}

type ShareOptions = Partial<Pick<Share, 'token' | 'allowFork' | 'underReview'>>

export class ShareStore {
  constructor(private readonly core: Pick<ServerCore, 'accounts' | 'state' | 'media' | 'chats'>) {}

  get(token: string): Share {
    const shares = this.core.accounts.all().flatMap(({ id }) => this.sharesOf(id).value)
    const share = shares.find((known) => known.token === token)
    if (!share) throw new ApiError(404, 'This share does not exist any more', 'SHARE_NOT_FOUND')
    if (share.underReview) throw new ApiError(403, '该分享暂不可查看', 'SHARE_UNDER_REVIEW')
    return share
  }

  add(chat: Chat, options: ShareOptions = {}): Share {
    const { accountId, title } = chat
    const share: Share = {
      token: randomBytes(12).toString('base64url'),
      accountId,
      title,
      allowFork: true,
      underReview: false,
      messages: [],
      ...options,
    }
    share.messages = chat.messages.map((message) => ({
      id: message.id,
      role: message.role,
      content: message.content,
      createdAt: message.createdAt,
      images: this.copyImages(share, message.images),
      // Without what the tools found: that may be a whole note.
      toolExecutions: message.toolExecutions?.map(({ result: _, ...execution }) => ({
        ...execution,
        images: this.copyImages(share, execution.images),
      })),
    }))
    const record = this.sharesOf(accountId)
    record.value.push(share)
    record.save()
    return share
  }

  /** Continues the shared conversation as a chat of the reader's own. */
  fork(share: Share, reader: Account): Chat {
    const { chats, media } = this.core
    const chat = chats.create(reader.id, { title: share.title })
    for (const { role, content = '', createdAt, images } of share.messages) {
      const pictures = (images ?? []).flatMap((image) => {
        const file = media.find(share.accountId, image.ref ?? '')
        return file ? [{ ...image, base64: Buffer.from(file.bytes).toString('base64') }] : []
      })
      chats.add(chat, {
        role: role === 'user' ? 'user' : 'assistant',
        content,
        createdAt,
        origin: 'share',
        ...(pictures.length > 0 && { images: keepImages(chat, pictures, media) }),
        ...(role === 'assistant' && { turnOutcome: 'complete' }),
      })
    }
    chat.lastReadOrdinal = chat.nextOrdinal - 1
    chats.save(chat)
    return chat
  }

  private sharesOf(accountId: string): StateRecord<Share[]> {
    return this.core.state.record<Share[]>(`${accountId}/shares`, () => [])
  }

  /** The share keeps its pictures when the chat is deleted. */
  private copyImages(share: Share, images: MessageImage[] = []): MessageImage[] {
    const { media } = this.core
    return images.flatMap(({ ref = '', mimeType, fileName }) => {
      const file = media.find(share.accountId, ref)
      if (!file) return []
      const id = randomUUID()
      const copy = `orbel://private/v1/share/${share.token}/${id}`
      media.put(share.accountId, copy, file)
      return [{ id, ref: copy, mimeType, fileName, base64: '' }]
    })
  }
}
