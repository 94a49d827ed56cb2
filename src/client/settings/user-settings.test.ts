import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { normalizeChatSettings } from '@/foundation/records/client-settings'
import { stubLocalStorage } from '@/foundation/state/local-store.stub'
import type { Account } from '../account/account'
import { userSettings } from './user-settings'

let storage: Map<string, string>
let profile = 'u1'
const account = { storageKey: (key) => `${key}__${profile}` } as Partial<Account> as Account
const { members: settings, reload } = userSettings(account)

beforeEach(() => {
  storage = stubLocalStorage()
  reload()
})
afterEach(() => vi.unstubAllGlobals())

it('keeps the chat settings of each profile', async () => {
  const chosen = normalizeChatSettings({ freeChatDefault: false })
  expect(await settings.setChatSettings({ freeChatDefault: false })).toEqual(chosen)
  profile = 'u2'
  reload()
  expect(await settings.getChatSettings()).toEqual(normalizeChatSettings())
  profile = 'u1'
  reload()
  expect(await settings.getChatSettings()).toEqual(chosen)
})

it.each(['{"freeChatDefault":false}', '{"generateTitles":', '[]'])(
  'takes a stored record like %s for none',
  async (record) => {
    storage.set('orbel_chat_settings__u1', record)
    reload()
    expect(await settings.getChatSettings()).toEqual(normalizeChatSettings())
  },
)

it('keeps a choice until the app ends when nothing can be stored', async () => {
  vi.stubGlobal('localStorage', undefined)
  const chosen = { maxToolCallsPerTurn: 7 }
  expect(await settings.setHarnessSettings(chosen)).toEqual(chosen)
  expect(await settings.getHarnessSettings()).toEqual(chosen)
})
