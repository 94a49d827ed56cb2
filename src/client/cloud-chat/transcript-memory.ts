import type { ChatSession } from '@/foundation/records/chat-records'
import type { CloudWorkspaceMirror } from '@/vault/workspace/cloud-workspace-mirror'
import type { ChatBook } from '../chats/chat-book'
import { lastWordsOf } from '../chats/last-words'
import type { RunningTurns } from '../turns/running-turns'
import { slimMessage } from './slim-messages'

const MAX_HOT_CLOUD_TRANSCRIPTS = 4
const MAX_HOT_CLOUD_TRANSCRIPT_CHARS = 3_000_000
const MAX_HOT_LOCAL_TRANSCRIPTS = 3
/** How far a list of recent chats may outgrow its limit before memory is released. */
const SLACK = 2

export type MemoryPressureReason =
  'trim' | 'unfocus' | 'module-switch' | 'background' | 'leave-chat' | 'boot' | 'manual'

/** For these reasons the user is still in the focused chat, or soon back. */
const KEEP_FOCUSED: MemoryPressureReason[] = ['trim', 'unfocus', 'module-switch']

/**
 * Which chats the user looks at and has looked at lately; the others are slimmed, and lose what the
 * server can give again.
 */
export class TranscriptMemory {
  /** The chat on screen. */
  focusedId: string | null = null
  /** In the order of their last use, the newest last. */
  private recentCloudIds: string[] = []
  private recentLocalIds: string[] = []

  constructor(
    private readonly chats: ChatBook,
    private readonly turns: RunningTurns,
    private readonly files: Pick<CloudWorkspaceMirror, 'clearSession'>,
  ) {}

  /** Begins anew with the chats of another profile. */
  restart(): void {
    this.recentLocalIds = []
    this.recentCloudIds = this.filledChats(
      this.chats.all().map(({ id }) => id),
      true,
    )
      .sort((a, b) => (a.updatedAt < b.updatedAt ? -1 : 1))
      .slice(-MAX_HOT_CLOUD_TRANSCRIPTS)
      .map((chat) => chat.id)
    this.release('boot')
  }

  recordUse({ id, cloudChat }: ChatSession): void {
    const recent = cloudChat ? this.recentCloudIds : this.recentLocalIds
    const max = cloudChat ? MAX_HOT_CLOUD_TRANSCRIPTS : MAX_HOT_LOCAL_TRANSCRIPTS
    const ids = [...recent.filter((known) => known !== id), id]
    if (cloudChat) this.recentCloudIds = ids
    else this.recentLocalIds = ids
    if (ids.length > max + SLACK) this.release()
  }

  release(reason: MemoryPressureReason = 'trim'): void {
    const focused = this.focusedId
    const kept = this.busyChats()
    if (focused && KEEP_FOCUSED.includes(reason)) kept.add(focused)
    const hotLocal = this.hotLocalChats(kept)
    const hotCloud = reason === 'manual' ? kept : this.hotCloudChats(kept)

    let slimmed = 0
    let released = 0
    for (const chat of this.chats.all()) {
      if (kept.has(chat.id)) continue
      if (chat.cloudChat && !hotCloud.has(chat.id)) released += Number(this.dropTranscript(chat))
      else if (chat.cloudChat || !hotLocal.has(chat.id)) slimmed += Number(slim(chat))
    }

    if (slimmed + released === 0) {
      const sessionCount = this.chats.all().length
      console.warn('[Memory] pressure noop', { reason, sessionCount, focused })
      return
    }
    console.warn('[Memory] transcript pressure', {
      reason,
      slimmed,
      released,
      cloudHotKept: hotCloud.size,
      localHotKept: hotLocal.size,
      caps: { cloudM: MAX_HOT_CLOUD_TRANSCRIPTS, localN: MAX_HOT_LOCAL_TRANSCRIPTS },
      focused,
    })
    this.chats.save()
  }

  private busyChats(): Set<string> {
    const following = this.chats.all().filter((chat) => chat.activeCloudTurn)
    return new Set([...this.turns.runningChats(), ...following.map((chat) => chat.id)])
  }

  /** The chats with messages among these, in their order. */
  private filledChats(ids: Iterable<string>, isCloud: boolean): ChatSession[] {
    return [...ids].flatMap((id) => {
      const chat = this.chats.get(id)
      return chat?.messages.length && chat.cloudChat === isCloud ? chat : []
    })
  }

  private hotLocalChats(kept: Set<string>): Set<string> {
    const recent = new Set([...this.recentLocalIds, ...kept])
    const newest = this.filledChats(recent, false).slice(-MAX_HOT_LOCAL_TRANSCRIPTS)
    return new Set([...kept, ...newest.map((chat) => chat.id)])
  }

  private hotCloudChats(kept: Set<string>): Set<string> {
    const hot = new Set(kept)
    const sizeOf = (id: string) => estimateTranscriptChars(this.chats.get(id))
    let room = MAX_HOT_CLOUD_TRANSCRIPT_CHARS
    for (const id of kept) room -= sizeOf(id)
    let count = 0
    for (const { id } of this.filledChats(this.recentCloudIds, true).reverse()) {
      if (count === MAX_HOT_CLOUD_TRANSCRIPTS) break
      const size = kept.has(id) ? 0 : sizeOf(id)
      if (size > room) continue
      hot.add(id)
      room -= size
      count += 1
    }
    return hot
  }

  /** Without the server's marks the next opening loads the messages again. */
  private dropTranscript(chat: ChatSession): boolean {
    const unsent = chat.messages.filter((message) => message.clientDelivery)
    if (unsent.length === chat.messages.length) return false
    // The user may still delete what was never sent.
    const messages = chat.messages.filter((message) => !message.clientDelivery)
    chat.lastWords = lastWordsOf({ ...chat, messages })
    chat.messages = unsent
    chat.serverUpdatedAt = undefined
    chat.serverHeadMessageId = undefined
    chat.cloudTranscript = undefined
    this.files.clearSession(chat.id)
    this.recentCloudIds = this.recentCloudIds.filter((id) => id !== chat.id)
    return true
  }
}

function slim(chat: ChatSession): boolean {
  const slimmed = chat.messages.map((message) => slimMessage(message, chat.cloudChat))
  if (slimmed.every((message, index) => message === chat.messages[index])) return false
  chat.messages = slimmed
  return true
}

/** Each message and tool run has a price of its own beside its texts. */
const RECORD_CHARS = 200

function estimateTranscriptChars(session: ChatSession | undefined): number {
  let chars = 0
  for (const { content, rawContent, toolExecutions } of session?.messages ?? []) {
    chars += lengthOf(content, rawContent) + RECORD_CHARS
    for (const tool of toolExecutions ?? []) {
      chars += lengthOf(tool.arguments) + RECORD_CHARS
      for (const change of tool.structuredPaths ?? []) {
        chars += lengthOf(change.contentAfter, change.previousContent)
      }
    }
  }
  return chars
}

const lengthOf = (...texts: (string | undefined)[]) =>
  texts.reduce((sum, text) => sum + (text?.length ?? 0), 0)
