import { beforeEach, expect, test, vi } from 'vitest'
import { stubLocalStorage } from '@/foundation/state/local-store.stub'
import type { DataFiles } from '@/platform/files/files'
import { createMemoryFiles } from '@/platform/files/files.memory'
import { setHost } from '@/platform/host'
import { createMemoryHost } from '@/platform/host.memory'
import type { DiagnosticEntry } from './entries'
import { DiagnosticLog } from './log'

const entry = (summary: string, day = '2026-01-01'): DiagnosticEntry => ({
  timestamp: `${day}T10:00:00.000Z`,
  event: 'test',
  sessionId: 's',
  level: 'info',
  summary,
})

let files: DataFiles
let stored: Map<string, string>
beforeEach(() => {
  let clock = 0
  files = createMemoryFiles(() => ++clock)
  stored = stubLocalStorage()
  setHost(createMemoryHost({ files }))
})

const summaries = async (path: string) =>
  (await files.readText(path)).split('\n').map((line) => line && JSON.parse(line).summary)

const names = async (folder: string) => (await files.list(folder)).map(({ name }) => name)

test('entries written at one moment land whole, in order, in the folder of their chat', async () => {
  const log = new DiagnosticLog()
  await Promise.all([
    log.append('chats/a', 'chat', entry('1')),
    log.append('/chats/b/', 'chat', entry('2')),
    log.append('chats/a', 'chat', entry('3')),
  ])
  expect(await summaries('logs/chats/a/chat-2026-01-01.jsonl')).toEqual(['1', '3', ''])
  expect(await summaries('logs/chats/b/chat-2026-01-01.jsonl')).toEqual(['2', ''])
})

test('a full file is followed by the next of its day, and each day begins anew', async () => {
  const log = new DiagnosticLog('dev')
  log.updateSettings({ maxSegmentBytes: 300 })
  for (const letter of 'abc') await log.append('', 'chat', entry(letter.repeat(100)))
  await log.append('', 'chat', entry('too long'.repeat(100)))
  await log.append('', 'chat', entry('d', '2026-01-02'))
  expect(await names('logs-dev')).toEqual([
    'chat-2026-01-01-1.jsonl',
    'chat-2026-01-01-2.jsonl',
    'chat-2026-01-01.jsonl',
    'chat-2026-01-02.jsonl',
  ])
})

test('the oldest files go when all together are too large, in other chats too', async () => {
  const log = new DiagnosticLog()
  for (const chat of 'abc') await log.append(chat, 'chat', entry(chat))
  log.updateSettings({ maxTotalBytes: 250 })
  await log.append('d', 'chat', entry('d'))
  expect(
    await Promise.all([...'abcd'].map(async (chat) => (await names(`logs/${chat}`)).length)),
  ).toEqual([0, 0, 1, 1])

  const restarted = new DiagnosticLog()
  await restarted.initialise()
  expect(restarted.getSettings().maxTotalBytes).toBe(250)
})

test('a browser that refuses files keeps the newest lines in local storage', async () => {
  vi.spyOn(files, 'append').mockRejectedValue(new Error('No space'))
  const log = new DiagnosticLog()
  log.updateSettings({ maxTotalBytes: 250 })
  for (const summary of ['1', '2', '3']) await log.append('chats/a', 'chat', entry(summary))
  const lines = stored.get('orbel_diag_chats/a_chat')?.trimEnd().split('\n')
  expect(lines?.map((line) => JSON.parse(line).summary)).toEqual(['2', '3'])
})
