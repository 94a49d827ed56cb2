import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { expect, onTestFinished, test, vi } from 'vitest'
import { signIn, startTestClient } from '../test-client'
import { kill, startServerProcess } from '../test-process'
import { startTestServer } from '../test-server'
import { ComputerPhone } from './computer-test-phone'

vi.setConfig({ testTimeout: 120_000 })

test('what a computer has taken, and what it has written, outlives the end of the server', async () => {
  const stateFolder = mkdtempSync(join(tmpdir(), 'orbel-killed-'))
  onTestFinished(() => rmSync(stateFolder, { recursive: true, force: true }))
  const client = await startTestClient()

  /** Gives what the phone saw last, and the task as the next server has it. */
  async function killWhen(text: string, seen: (phone: ComputerPhone) => Promise<unknown>) {
    const server = await startServerProcess(stateFolder)
    await signIn(client, server)
    const phone = new ComputerPhone(client)
    await phone.openTask('empty')
    await phone.send(text)
    await seen(phone)
    const shown = phone.lastReply?.content ?? ''
    await kill(server.child)
    phone.end()

    const next = await startTestServer({ stateFolder })
    await signIn(client, next)
    const visitor = new ComputerPhone(client)
    const { messages } = await visitor.record('empty')
    visitor.end()
    await next.stop()
    return { shown, messages }
  }

  const accepted = await killWhen('Hello', async () => {})
  expect(accepted.messages.map(({ content }) => content)).toContain('Hello')

  const cut = await killWhen('/play long 60', (phone) =>
    phone.until(() => (phone.lastReply?.content.length ?? 0) > 600),
  )
  const reply = cut.messages.at(-1)!
  expect(reply.turnOutcome).toBe('stopped')
  expect(cut.shown.startsWith(reply.content)).toBe(true)
  expect(reply.content).not.toBe('')
})
