import { randomUUID } from 'node:crypto'
import type { ChatInteraction, ChatMessage } from '@/foundation/records/chat-records'
import type { Account } from '../account/accounts'
import { keepImages } from '../chats/message-images'
import type { Chat } from '../chats/record'
import type { ServerCore } from '../core/server-core'
import { balconyChat } from './balcony-chat'
import type { DemoChat, DemoMessage } from './demo-chat'
import { loanChat } from './loan-chat'
import { onboardingChat } from './onboarding-chat'
import { tripChat } from './trip-chat'

const HOUR_MS = 60 * 60_000
const BETWEEN_MESSAGES_MS = 40_000

/** Gives a new account chats that show what the app can do. */
export function plantDemoChats(core: ServerCore, account: Account): void {
  for (const chat of [tripChat, onboardingChat, loanChat, balconyChat]) plant(core, account, chat)
}

/** When each message of a demo chat was written. */
export function messageTimes(hoursAgo: number): (index: number) => string {
  const start = Date.now() - hoursAgo * HOUR_MS
  return (index) => new Date(start + index * BETWEEN_MESSAGES_MS).toISOString()
}

function plant(core: ServerCore, account: Account, demo: DemoChat): void {
  const { chats, workspace } = core
  const timeOf = messageTimes(demo.hoursAgo)
  const chat = chats.create(account.id, { title: demo.title, createdAt: timeOf(0) })
  for (const [path, text] of Object.entries(demo.files ?? {})) workspace.write(chat, path, text)
  demo.messages.forEach((message, index) => {
    chats.add(chat, storedForm(core, chat, message, timeOf(index)))
  })
  chat.updatedAt = timeOf(demo.messages.length)
  chat.lastReadOrdinal = demo.isUnread ? 1 : chat.nextOrdinal - 1
  chats.save(chat)
}

function storedForm(
  { media }: ServerCore,
  chat: Chat,
  { role, content, tools, asked, drawing, reaction }: DemoMessage,
  createdAt: string,
): Partial<ChatMessage> & Pick<ChatMessage, 'role' | 'content'> {
  const interaction: ChatInteraction | undefined = asked && {
    ...asked,
    id: randomUUID(),
    kind: 'ask',
    status: 'answered',
    deferrable: true,
    turnId: randomUUID(),
    createdAt,
    answeredAt: createdAt,
  }
  const image = drawing && {
    mimeType: 'image/svg+xml',
    fileName: drawing.fileName,
    base64: Buffer.from(drawing.svg).toString('base64'),
  }
  return {
    role,
    content,
    createdAt,
    ...(image && { images: keepImages(chat, [image], media) }),
    ...(interaction && { interactions: [interaction] }),
    ...(reaction && { reactions: [{ emoji: reaction, by: 'user', createdAt }] }),
    ...(tools && {
      toolExecutions: tools.map((tool) => ({ ...tool, id: randomUUID(), status: 'success' })),
    }),
    ...(role === 'assistant' && {
      turnOutcome: 'complete',
      finishTime: createdAt,
      modelId: 'orbel-script',
      consumedCredits: 0.5,
    }),
  }
}
