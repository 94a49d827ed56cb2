import { expect, test } from 'vitest'
import { hasToolInChannel } from './channel-tools'

const TOOLS = [
  ...['time.now', 'ask.user', 'secret.import', 'reminder.set', 'chats.search'],
  ...['memory.read', 'memory.card.edit'],
  ...['vault.read', 'vault.write', 'vault.edit', 'vault.delete'],
]
const MESSENGER = { status: 'active' as const, sessionId: 'own' }

test.each([
  ['wechat', 'own', 'off', 'time.now ask.user reminder.set chats.search memory.read'],
  ['wechat', 'own', 'read', 'time.now ask.user reminder.set chats.search memory.read vault.read'],
  [
    'wechat',
    'own',
    'write',
    'time.now ask.user reminder.set chats.search memory.read vault.read vault.write vault.edit',
  ],
  ['feishu', 'group', 'write', 'time.now ask.user'],
  ['paperclip', 'issue', 'write', 'time.now'],
] as const)(
  'in a channel of %s, chat "%s", notes "%s", an orbel has: %s',
  (lane, id, vault, has) => {
    const wechat = { ...MESSENGER, capabilities: { vault } }
    const channels = { wechat, feishu: null }
    expect(TOOLS.filter((tool) => hasToolInChannel(tool, { id, lane }, channels)).join(' ')).toBe(
      has,
    )
  },
)
