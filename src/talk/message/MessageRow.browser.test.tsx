import { beforeEach, expect, test, vi } from 'vitest'
import { page } from 'vitest/browser'
import { render } from 'vitest-browser-react'
import { ClientProvider } from '@/client/ClientProvider'
import type { MobileClient } from '@/client/mobile-client'
import { I18nProvider } from '@/foundation/i18n/I18nProvider'
import type { ChatMessage, ToolExecution } from '@/foundation/records/chat-records'
import type { SyncStatus } from '@/vault/status/facts'
import { MessageRow, type MessageRowProps } from './MessageRow'
import type { MessageActions } from './message-actions'

const english = { preference: 'en', resolved: 'en' } as const
const client = {
  getVaultSyncStatus: async () => ({ mode: 'normal', state: 'idle' }) as SyncStatus,
  onVaultSyncStatusChanged: () => () => {},
  vaultSyncNow: vi.fn(async () => {}),
} as Partial<MobileClient> as MobileClient
const react = vi.fn<MessageActions['react']>()
const actions = {
  react,
  openFile: vi.fn(),
  resendFailed: vi.fn(),
} as Partial<MessageActions> as MessageActions

beforeEach(() => vi.clearAllMocks())

const now = new Date()
now.setHours(9, 5)
const reply: ChatMessage = {
  id: 'a1',
  role: 'assistant',
  content: 'Done.',
  createdAt: now.toISOString(),
}

async function show(change: Partial<ChatMessage>, props: Partial<MessageRowProps> = {}) {
  await render(
    <ClientProvider client={client}>
      <I18nProvider initialLocale={english}>
        <MessageRow
          msg={{ ...reply, ...change }}
          isStreamingMsg={false}
          isTurnRunning={false}
          isPreparing={false}
          hideTurnArtifacts={false}
          showProcess
          showThinking
          processingOnly={false}
          isCloudSession
          cloudArts={[]}
          freeChatEnabled
          canEdit
          userAvatar={null}
          assistantAvatar={null}
          models={[{ name: 'online:swift-1', multiplier: 1 }]}
          actions={actions}
          reactable
          {...props}
        />
      </I18nProvider>
    </ClientProvider>,
  )
}

const text = () => document.querySelector('article')?.textContent
const tool = (change: Partial<ToolExecution>): ToolExecution => ({
  id: 't',
  toolName: 'search.web',
  status: 'success',
  ...change,
})

test.each<[string, Partial<ChatMessage>, string]>([
  [
    'all that is known',
    { modelId: 'swift-1', consumedCredits: 0.5 },
    'swift-1 · 0.50 credits used · 09:05',
  ],
  ['a model that is no longer listed', { modelId: 'online:old-2' }, 'old-2 · 09:05'],
  ['nothing but the time', {}, '09:05'],
])('the footer of a reply tells %s', async (_case, change, facts) => {
  await show(change)
  await expect.element(page.getByText(facts, { exact: true })).toBeVisible()
})

test('a long model name is cut before the cost of a reply', async () => {
  await show({
    modelId: 'swift-with-a-name-too-long-for-the-width-of-any-phone',
    consumedCredits: 0.5,
  })
  const cost = page.getByText('· 0.50 credits used', { exact: true }).element()
  expect(cost.scrollWidth).toBe(cost.clientWidth)
})

test.each<[string, Partial<MessageRowProps>, string]>([
  ['otherwise', {}, 'Orbel is typing'],
  ['while the chat is prepared', { isPreparing: true }, 'Preparing the chat…'],
  ['in an instant chat', { isPreparing: true, processingOnly: true }, 'Working…'],
])('a reply without text says what it waits for %s', async (_case, props, status) => {
  await show({ content: '' }, { isStreamingMsg: true, ...props })
  await expect.element(page.getByRole('status')).toHaveTextContent(status)
})

test('a reply is plain text while it is written, and markdown when it is complete', async () => {
  await show({ content: 'Some **bold** words' }, { isStreamingMsg: true })
  expect(text()).toContain('Some **bold** words')
  await show({ content: 'Some **bold** words' })
  await expect.element(page.getByText('bold', { exact: true })).toBeVisible()
})

test('tools that share their id are listed one by one, with the files that they wrote', async () => {
  const path = 'trip/plan.md'
  const structuredPaths = [
    { path, isVault: true, previousContent: 'a\nb', contentAfter: 'a\nc\nd' },
  ]
  await show({
    toolExecutions: [
      tool({ toolName: 'file_write', summary: 'Wrote the plan', structuredPaths }),
      tool({ toolName: 'file_write', summary: 'No room', status: 'error' }),
      tool({ toolName: 'file_write', status: 'running' }),
    ],
  })
  await expect.element(page.getByText('Used 3 tools (1 failed)')).toBeVisible()
  expect(
    page
      .getByRole('listitem')
      .elements()
      .map((item) => item.textContent),
  ).toEqual([
    'Wrote the plantrip/plan.mdOpen in Notesmodified+2 −1  a\n− b\n+ c\n+ d\n',
    'No room',
    'file_write',
  ])
  await page.getByText(path).click()
  expect(actions.openFile).toHaveBeenCalledWith(path, true)
})

test('of a long file, the lines that changed are in sight', async () => {
  const previousContent = 'day\n'.repeat(900)
  const contentAfter = `${previousContent}new`
  const change = { path: 'journal.md', isVault: true, previousContent, contentAfter }
  await show({ toolExecutions: [tool({ structuredPaths: [change] })] })
  await expect.element(page.getByText('+ new')).toBeInViewport()
})

test('notes that the agent changed in the cloud are named, the first three of them', async () => {
  const write = (path: string) =>
    tool({ toolName: 'kb.write', arguments: JSON.stringify({ path }) })
  const moved = tool({ toolName: 'vault.rename', arguments: '{"path":"old.md","to":"/c.md"}' })
  const failed = { ...write('no.md'), status: 'error' as const }
  const read = tool({ toolName: 'vault.read', arguments: '{"path":"no.md"}' })
  await show({
    toolExecutions: [write('/a.md'), write('a.md'), failed, read, write('b.md'), moved].concat(
      ['d.md', 'miniprog/two/pages/main.html', 'e.md'].map(write),
      tool({ toolName: 'vault.edit', arguments: 'not JSON' }),
    ),
  })
  await expect.element(page.getByRole('note')).toHaveTextContent('a.md, b.md, c.md +2')
  await page.getByRole('button', { name: 'Sync now' }).click()
  expect(client.vaultSyncNow).toHaveBeenCalled()
})

test('a reaction that both gave counts two, and a press takes back only the own', async () => {
  const by = (who: 'user' | 'assistant', emoji: string) => ({ by: who, emoji, createdAt: '' })
  await show({ reactions: [by('assistant', '🎉'), by('user', '👍'), by('assistant', '👍')] })
  const chips = page.getByTitle(/You|Agent/)
  expect(chips.elements().map((chip) => chip.textContent)).toEqual(['🎉', '👍2'])
  await chips.nth(1).click()
  await chips.nth(0).click()
  expect(react.mock.calls.map(([, ...reaction]) => reaction)).toEqual([
    ['👍', false],
    ['🎉', true],
  ])
})

test('a message that was not sent can be sent again, but neither edited nor answered', async () => {
  await show({ role: 'user', clientDelivery: 'failed' })
  await page.getByRole('button', { name: 'Resend' }).click()
  expect(actions.resendFailed).toHaveBeenCalled()
  const offered = page
    .getByRole('button')
    .elements()
    .map((button) => button.ariaLabel)
  expect(offered.filter(Boolean)).toEqual(['Copy'])
})

const CALL = '<orbel-tool name="file.read">{"path":"a.md"}</orbel-tool>'
test.each([
  ['a reply is copied without thoughts and tool calls', `<think>Hm</think>Fine.\n${CALL}`, 'Fine.'],
  ['a reply of thoughts alone leaves no empty clipboard', '<think>Hm</think>', '<think>Hm</think>'],
])('%s, also while it is written', async (_, content, copied) => {
  const writeText = vi.spyOn(navigator.clipboard, 'writeText').mockResolvedValue()
  await show({ content }, { isStreamingMsg: true })
  await page.getByRole('button', { name: 'Copy' }).click()
  expect(writeText).toHaveBeenCalledExactlyOnceWith(copied)
})

test('a message that is slow to arrive says so in a thin line, and moves nothing', async () => {
  await show({ role: 'user', clientDelivery: 'sending' })
  const place = (selector: string) => document.querySelector(selector)?.getBoundingClientRect()
  const footer = place('.m-message-footer')
  expect(footer).toBeDefined()
  await expect.poll(() => place('.m-sending')).toMatchObject({ width: 72, height: 2 })
  expect(place('.m-message-footer')?.top).toBe(footer?.top)
})
