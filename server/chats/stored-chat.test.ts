import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { expect, onTestFinished, test } from 'vitest'
import { createCore } from '../core/create-core'

test('a greeting that an earlier server has stored without its end stays where it began', async () => {
  const stateFolder = mkdtempSync(join(tmpdir(), 'orbel-greeting-'))
  onTestFinished(() => rmSync(stateFolder, { recursive: true }))
  const settings = { port: 0, stateFolder, demoPassword: '', modelPace: 0, faults: false }
  const start = () => createCore({ ...settings, pages: 'none' })
  const { accounts, chats, state } = start()
  const { id } = await accounts.create({ username: 'ann', password: 'long enough' })
  const chat = chats.create(id, { title: 'Ada' })
  const createdAt = '2026-01-01T00:00:00.000Z'
  const reply = { role: 'assistant', turnOutcome: 'complete' } as const
  const greeting = chats.add(chat, { ...reply, content: "Hi, I'm Ada.", createdAt })
  delete greeting.finishTime
  chats.changed(chat, greeting)
  state.close()

  const next = start()
  expect(next.chats.get(id, chat.id).messages).toMatchObject([{ finishTime: createdAt }])
  next.state.close()
})
