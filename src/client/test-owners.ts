import { vi } from 'vitest'
import { TEST_AUTH } from '@/api/http/fetch.stub'
import { AskUserStore } from '@/engine/ask-user-store'
import type { ChatSession, ChatStreamEvent } from '@/foundation/records/chat-records'
import { stubLocalStorage } from '@/foundation/state/local-store.stub'
import { loadCredentials } from '@/platform/credentials/credentials'
import { getHost, setHost } from '@/platform/host'
import { createMemoryHost } from '@/platform/host.memory'
import { Account } from './account/account'
import { SIGNED_OUT } from './account/auth-records'
import { SessionDetails } from './chats/session-details'
import { openTestBook } from './chats/test-book'
import type { ChatSync } from './cloud-chat/chat-sync'
import { ServerListing } from './cloud-chat/server-listing'
import { TranscriptMemory } from './cloud-chat/transcript-memory'
import { userSettings } from './settings/user-settings'
import { RunningTurns } from './turns/running-turns'

export type TestOwners = Awaited<ReturnType<typeof openTestOwners>>

/** For tests: what the use cases stand on, in memory, with an account that has these chats. */
export async function openTestOwners(...records: ChatSession[]) {
  for (const level of ['debug', 'info', 'warn'] as const) {
    vi.spyOn(console, level).mockImplementation(() => undefined)
  }
  stubLocalStorage()
  setHost(createMemoryHost())
  const account = new Account(await loadCredentials(getHost().credentials))
  const user = { id: 'u1', username: 'ada', isAdmin: false, credit: 5, credits: { total: 5 } }
  const { accessToken, webUrl } = TEST_AUTH
  account.replace({ ...SIGNED_OUT, user, mode: 'proxy', accessToken, webUrl })

  const chats = await openTestBook(...records)
  const turns = new RunningTurns(chats)
  const events: ChatStreamEvent[] = []
  turns.onEvent((event) => events.push(event))
  const files = {
    clearSession: vi.fn(),
    getItems: () => [],
    getSnapshots: () => [{ ref: 'r', path: 'p' }],
    reconcileSession: vi.fn(async () => []),
  }
  return {
    account,
    askUserStore: new AskUserStore(),
    settings: userSettings(account),
    chats,
    turns,
    /** What the turns have told. */
    events,
    files,
    details: new SessionDetails(chats, files),
    memory: new TranscriptMemory(chats, turns, files),
    listing: new ServerListing(turns),
    sync: {
      poll: vi.fn(async () => null),
      load: vi.fn<ChatSync['load']>(async () => 'ok'),
      refresh: vi.fn<ChatSync['refresh']>(async () => 'ok'),
      loadOlder: vi.fn(async () => null),
      apply: vi.fn(),
    },
  }
}
