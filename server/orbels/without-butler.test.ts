import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { expect, onTestFinished, test } from 'vitest'
import type { JsonObject } from '@/foundation/values/json-values'
import { systemPrompt } from '../agent/system-prompt'
import type { Chat } from '../chats/record'
import { createCore } from '../core/create-core'
import { registerShares } from '../shares/shares-area'
import { OrbelStore } from './orbel-store'
import { registerOrbels } from './orbels-area'

test('until a new account has its butler, agents tell where reminders and memory begin', async () => {
  const stateFolder = mkdtempSync(join(tmpdir(), 'orbel-butler-'))
  const settings = { port: 0, stateFolder, demoPassword: '', modelPace: 0, faults: false }
  const core = createCore({ ...settings, pages: 'none' })
  onTestFinished(() => {
    core.state.close()
    rmSync(stateFolder, { recursive: true })
  })
  registerShares(core)
  registerOrbels(core)
  const account = await core.accounts.create({ username: 'ann', password: 'long enough' })
  const chat = core.chats.create(account.id, { title: 'Mine' })
  const fork = core.chats.create(account.id, { title: 'Of others' })
  core.chats.add(fork, { role: 'user', content: 'Hi', origin: 'share' })

  const where = '"Enable Orbel" (启用奥贝)'
  const isTold = (known: Chat) => systemPrompt(known, core).includes(where)
  const use = async (tool: string, args: JsonObject) =>
    core.deviceTools
      .find(({ name }) => name === tool)
      ?.run(args, { account, signal: new AbortController().signal })
  const schedule = { type: 'daily', timeOfDay: '17:00' }
  const remind = () => use('reminder.set', { name: 'Tea', text: 'Tea', schedule })
  expect([chat, fork].map(isTold)).toEqual([true, false])
  await expect(remind()).rejects.toThrow(where)
  await expect(use('reminder.delete', { id: 'Tea' })).rejects.toThrow(where)

  new OrbelStore(core).createButler(account)
  expect(isTold(chat)).toBe(false)
  expect(await remind()).toMatchObject({ summary: 'Tea' })
})
