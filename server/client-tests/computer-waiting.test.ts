import { afterEach, expect, onTestFinished, test, vi } from 'vitest'
import { WebSocket } from 'ws'
import { COMPUTER_TEXTS } from '@/computer/computer-texts'
import { isOffline } from '@/computer/screen/computer-core'
import type { OutgoingTurn } from '@/computer/sending/outbox'
import { isRunning } from '@/computer/session/reply-state'
import { alertUser } from '@/foundation/ask'
import { HostTurns } from '../computer/host/host-turns'
import { shortenWaits, signIn, startServerAndClient } from '../test-client'
import { ComputerPhone } from './computer-test-phone'

vi.mock('@/foundation/ask', () => ({ alertUser: vi.fn() }))

const { server, client } = await startServerAndClient({ modelPace: 0 })

afterEach(() => vi.restoreAllMocks())

function startPhone(deviceId?: string): ComputerPhone {
  const phone = new ComputerPhone(client, deviceId)
  onTestFinished(() => phone.end())
  return phone
}

/** A phone with a new task, in which something was said. */
async function startTask() {
  const phone = startPhone()
  await phone.until(({ hosts }) => hosts.length > 0)
  await phone.chat.bindHost('studio')
  await phone.chat.create()
  await phone.send('Which hut?')
  await phone.untilIdle()
  return { phone, taskId: phone.state.view!.session.id }
}

/** Other tasks take all of the computer. Gives how they end, which the computer tells its phones. */
function occupyComputer(): (phone: ComputerPhone) => Promise<unknown> {
  const slots = vi.spyOn(HostTurns.prototype, 'usedSlots', 'get').mockReturnValue(99)
  return (phone) => {
    slots.mockRestore()
    return phone.atDesk({ do: 'rename', sessionId: 'solar', text: 'Solar roof' })
  }
}

/** The app ends, and starts again with what it had kept. */
function endAndStart(phone: ComputerPhone): ComputerPhone {
  const left: OutgoingTurn[] = JSON.parse(JSON.stringify(phone.state.outbox))
  phone.end()
  const next = startPhone()
  next.chat.sending.queueAgain(left)
  return next
}

async function restart(phone: ComputerPhone, taskId: string): Promise<ComputerPhone> {
  const next = endAndStart(phone)
  await next.openTask(taskId)
  return next
}

async function askedIn(phone: ComputerPhone, taskId: string): Promise<string[]> {
  const { messages } = await phone.record(taskId)
  return messages.filter(({ role }) => role === 'user').map(({ content }) => content)
}

const stayOpen = async (phone: ComputerPhone) => phone

test.each([
  ['goes out by itself', stayOpen, [], null],
  ['goes out by itself after a start', restart, [], null],
  ['comes back when others have written since', stayOpen, ['Booked'], 'Which hut, and when?'],
  ['comes back after a start, too', restart, ['Booked'], 'Which hut, and when?'],
])('an edit that waits for a busy computer %s', async (_what, goOn, written, givenBack) => {
  const { phone, taskId } = await startTask()
  const free = occupyComputer()
  const { messages, messagesRevision } = phone.state.view!
  await phone.chat.sending.submitComputerTurn({
    content: 'Which hut, and when?',
    rewindFromMessageId: messages[0]!.id,
    expectedRevision: messagesRevision,
  })
  await phone.until(({ outbox }) => outbox[0]?.note)
  for (const text of written) await phone.atDesk({ do: 'write', sessionId: taskId, text })
  const user = await goOn(phone, taskId)
  await free(user)
  await user.until(({ outbox }) => outbox.length === 0)
  await user.untilIdle()
  expect(user.state.edit?.text ?? null).toBe(givenBack)
  const edited = givenBack ? 'Which hut?' : 'Which hut, and when?'
  expect(await askedIn(user, taskId)).toEqual([edited, ...written])
  user.chat.leave()
  expect(user.chat.core.composer.get().draft).toBe(givenBack ?? '')
})

test('a message that was refused, or left by an earlier sign-in, goes out only when the user says so', async () => {
  const { phone, taskId } = await startTask()
  await phone.atDesk({ do: 'write', sessionId: taskId, text: 'Booked' })
  const { view } = phone.state
  phone.chat.core.store.set({ view: { ...view!, revision: 1 } })
  const refused = phone.send('Refused')
  await phone.chat.open('empty', '')
  await refused
  expect(phone.state.outbox).toMatchObject([{ waitsForUser: true }])

  const free = occupyComputer()
  await phone.chat.open(taskId, '')
  await phone.send('Queued')
  await phone.until(({ outbox }) => outbox[1]?.note)
  await client.logout()
  await signIn(client, server)
  const next = await restart(phone, taskId)
  await free(next)
  // It would stand behind what goes out by itself.
  await next.send('Now')
  await next.until(({ view, outbox }) => view && !isRunning(view) && outbox.length === 2)
  expect(await askedIn(next, taskId)).toEqual(['Which hut?', 'Booked', 'Now'])

  for (const turn of next.state.outbox.toReversed()) next.chat.sending.editQueued(turn)
  await next.chat.sending.sendDraft()
  await next.untilIdle()
  expect((await askedIn(next, taskId)).at(-1)).toBe('Refused\nQueued')
})

test.each([
  ['', stayOpen],
  [' after a start, too', async (phone: ComputerPhone) => endAndStart(phone)],
])('words that wait in a task that is deleted go back to the user%s', async (_when, goOn) => {
  const told = vi.mocked(alertUser).mockClear()
  const { phone, taskId } = await startTask()
  occupyComputer()
  await phone.send('And when?')
  const { messages, messagesRevision } = phone.state.view!
  await phone.chat.sending.submitComputerTurn({
    content: 'Which bus?',
    rewindFromMessageId: messages[0]!.id,
    expectedRevision: messagesRevision,
  })
  await phone.until(({ outbox }) => outbox.length === 2 && outbox.every(({ note }) => note))
  await phone.chat.open('empty', '')
  const user = await goOn(phone)
  user.chat.core.composer.set({ draft: 'Hello' })
  await phone.atDesk({ do: 'delete', sessionId: taskId })
  await user.openTask('empty')
  await user.until(({ outbox }) => outbox.length === 0)
  expect(user.chat.core.composer.get().draft).toBe('Hello\nAnd when?\nWhich bus?')
  expect(told).toHaveBeenCalledExactlyOnceWith(expect.stringContaining('Which hut?'))
})

test('what an earlier release has kept as refused waits for the user, though nothing but its note says so', () => {
  const { chat } = startPhone()
  const place = { hostDeviceId: 'studio', sessionId: 'empty', expectedRevision: 1 }
  const { signedInAt } = client.getAuthStateSync()
  const { conflict, harnessBusy } = COMPUTER_TEXTS
  const left = [conflict, harnessBusy].map((note) => {
    const turn = { intentId: note, content: 'Hello', pickedImages: [] }
    return { ...place, ...turn, signedInAt, note }
  })
  chat.sending.queueAgain(left)
  const { outbox } = chat.core.store.get()
  expect(outbox.map(({ waitsForUser }) => waitsForUser)).toEqual([true, undefined])
})

test.each([
  [
    'the line has died',
    async (phone: ComputerPhone) => {
      await phone.until(({ isLinkLost }) => isLinkLost)
      phone.chat.sending.editQueued(phone.state.outbox[0]!)
      return phone
    },
  ],
  [
    'the app has ended',
    async (phone: ComputerPhone, taskId: string) => {
      const next = endAndStart(phone)
      next.chat.sending.editQueued(next.state.outbox[0]!)
      await next.openTask(taskId)
      return next
    },
  ],
])(
  'what is added to a message is not lost, though %s before the computer could say that it has the message',
  async (_when, takeBack) => {
    shortenWaits(16_000, 300)
    const { phone, taskId } = await startTask()
    const free = occupyComputer()
    await phone.send('Buy milk')
    await phone.until(({ outbox }) => outbox[0]?.note)
    let dead: WebSocket | undefined
    const { send } = WebSocket.prototype
    vi.spyOn(WebSocket.prototype, 'send').mockImplementation(function (this: WebSocket, text) {
      if (String(text).includes('"accepted"')) dead ??= this
      if (this !== dead) Reflect.apply(send, this, [text])
    })
    await free(phone)
    await vi.waitFor(() => expect(dead).toBeDefined(), 15_000)
    const user = await takeBack(phone, taskId)
    user.chat.core.composer.set({ draft: 'Buy milk and bread' })
    await user.until((state) => !isOffline(state))
    await user.chat.sending.sendDraft()
    await user.untilIdle()
    expect(await askedIn(user, taskId)).toEqual(['Which hut?', 'Buy milk', 'Buy milk and bread'])
  },
)
