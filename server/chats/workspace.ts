import { randomUUID } from 'node:crypto'
import type { TurnArtifact } from '@/foundation/records/chat-records'
import { mimeTypeForPath } from '@/foundation/values/file-kinds'
import {
  isReservedWorkspacePath,
  normalizeWorkspacePath,
  WORKSPACE_ROOT,
} from '@/vault/workspace/workspace-paths'
import type { MediaStore } from '../core/state/media-store'
import { type Chat, chatRef } from './record'
import type { ChatStore } from './store'

function filePath(path: string): string {
  const full = normalizeWorkspacePath(path)
  if (full === WORKSPACE_ROOT) throw new Error('The path must name a file.')
  if (isReservedWorkspacePath(full)) throw new Error('That folder belongs to the system.')
  return full
}

/** The files that the agent of a chat delivers. */
export class Workspace {
  constructor(
    private readonly chats: ChatStore,
    private readonly media: MediaStore,
  ) {}

  find(chat: Chat, path: string): TurnArtifact | undefined {
    const wanted = filePath(path)
    return chat.files.find((file) => file.path === wanted)
  }

  read(chat: Chat, path: string): string | undefined {
    const file = this.find(chat, path)
    const content = file && this.media.find(chat.accountId, file.ref)
    return content && new TextDecoder().decode(content.bytes)
  }

  write(chat: Chat, path: string, text: string, source = 'agent'): TurnArtifact {
    const fullPath = filePath(path)
    const known = this.find(chat, fullPath)
    const now = new Date().toISOString()
    const id = known?.id ?? randomUUID()
    const bytes = new TextEncoder().encode(text)
    const file: TurnArtifact = {
      id,
      path: fullPath,
      ref: `${chatRef(chat)}/artifacts/${id}`,
      mimeType: mimeTypeForPath(fullPath) ?? 'text/plain',
      bytes: bytes.length,
      source,
      createdAt: known?.createdAt ?? now,
      updatedAt: now,
    }
    this.media.put(chat.accountId, file.ref, { bytes, mimeType: file.mimeType })
    chat.files = [...chat.files.filter((other) => other.id !== id), file]
    this.chats.changed(chat)
    return file
  }

  remove(chat: Chat, file: TurnArtifact): void {
    this.media.remove(chat.accountId, file.ref)
    chat.files = chat.files.filter(({ id }) => id !== file.id)
    this.chats.changed(chat)
  }
}
