import { afterEach, expect, test, vi } from 'vitest'
import { WebSocket } from 'ws'
import type { MobileClient } from '@/client/mobile-client'
import { clearHarnessAccessKeys } from '@/computer/link/access-keys'
import { makeTimeoutError } from '@/computer/link/harness-errors'
import { isOffline } from '@/computer/screen/computer-core'
import { whatIsOpen } from '@/computer/screen/left-open'
import { keepOutbox } from '@/computer/sending/kept-outbox'
import type { PickedImage } from '@/computer/sending/outbox'
import { isRecord } from '@/foundation/values/json-values'
import { AccessPassword } from '../computer/access-password'
import { HostRefusal } from '../computer/host/host-refusal'
import { HostTurns } from '../computer/host/host-turns'
import { ApiError } from '../core/api-error'
import { PendingWrites } from '../core/state/pending-writes'
import type { OrbelServer } from '../orbel-server'
import { shortenWaits, signIn, startTestClient } from '../test-client'
import { DEMO_PASSWORD, startTestServer } from '../test-server'
import { ComputerPhone } from './computer-test-phone'

/** Deriving a key takes its time on purpose, and far longer on a busy machine. */
const eventually = <Result>(check: () => Result) => vi.waitFor(check, 20_000)

let server: OrbelServer
let client: MobileClient
let phone: ComputerPhone

async function start(modelPace = 0) {
  server = await startTestServer({ modelPace })
  client = await startTestClient()
  await signIn(client, server)
  phone = new ComputerPhone(client)
}

/** What the user has written in a task, as the computer has it. */
async function askedIn(sessionId: string): Promise<string[]> {
  const { messages } = await phone.record(sessionId)
  return messages.filter(({ role }) => role === 'user').map(({ content }) => content)
}

/** What phone and server send goes out as it comes back from here, or not at all. */
function spoilLine(
  pass: (
    frame: { type: string; id?: string; payload?: unknown },
    socket: WebSocket,
  ) => object | null,
): void {
  const { send } = WebSocket.prototype
  vi.spyOn(WebSocket.prototype, 'send').mockImplementation(function (this: WebSocket, text) {
    const frame = pass(JSON.parse(String(text)), this)
    if (frame) Reflect.apply(send, this, [JSON.stringify(frame)])
  })
}

afterEach(async () => {
  phone.end()
  await server.stop()
  clearHarnessAccessKeys()
  vi.restoreAllMocks()
})

test('the agent asks for what it wants to do, and does what is allowed', async () => {
  await start()
  await phone.openTask('empty')
  await phone.send('/play permission')
  for (const operation of ['write', 'write', 'network', 'exec']) {
    await phone.until(({ permission }) => permission?.request.operation === operation)
    if (operation === 'exec') phone.chat.prompts.answerPermission('deny')
    else
      phone.chat.prompts.answerPermission('always-allow', operation === 'network' ? 'host' : 'file')
  }
  await phone.untilIdle()
  expect(phone.lastReply?.toolExecutions?.map(({ status }) => status)).toEqual([
    'success',
    'success',
    'success',
    'error',
  ])

  // What was allowed for good is not asked again.
  await phone.send('/play permission')
  await phone.until(({ permission }) => permission)
  expect(phone.state.permission?.request.operation).toBe('exec')
})

test('a reply can be stopped and written on, and a message written anew', async () => {
  await start(1)
  await phone.openTask('empty')
  await phone.send('/play long 40')
  await phone.until(() => phone.lastReply?.content.includes('river'))
  await phone.chat.sending.stop()
  await phone.untilIdle()
  expect(phone.lastReply).toMatchObject({ turnOutcome: 'stopped' })
  const stopped = phone.lastReply?.content ?? ''

  const { id: continueAssistantMessageId } = phone.lastReply!
  await phone.chat.sending.submitComputerTurn({ content: '', continueAssistantMessageId })
  await phone.untilIdle()
  expect(phone.lastReply).toMatchObject({ id: continueAssistantMessageId, turnOutcome: 'complete' })
  expect(phone.lastReply?.content).toMatch(/you are there\.$/)
  expect(phone.lastReply?.content.startsWith(stopped)).toBe(true)

  const rewindFromMessageId = phone.state.view!.messages[0]!.id
  await phone.chat.sending.submitComputerTurn({ content: 'Hello', rewindFromMessageId })
  await phone.untilIdle()
  expect(phone.state.view?.messages.map(({ content }) => content)).toEqual([
    'Hello',
    expect.stringContaining('scripted model'),
  ])
  expect((await phone.record('empty')).messages).toHaveLength(2)
})

test('messages written during a reply go out in their order, each once', async () => {
  await start(1)
  await phone.openTask('empty')
  await phone.send('/play think')
  await phone.send('First')
  await phone.send('Second')
  await phone.send('Third')
  await phone.until(({ outbox }) => outbox.filter(({ note }) => note).length === 3)
  const [first, second, third] = phone.state.outbox
  phone.chat.sending.cancelQueued(third!)
  phone.chat.sending.editQueued(first!)
  expect(phone.chat.core.composer.get().draft).toBe('First')
  phone.chat.core.composer.set({ draft: 'First, better' })
  await phone.chat.sending.sendDraft()

  // As they stand on the screen: what is written anew comes last.
  await phone.untilIdle()
  expect(await askedIn('empty')).toEqual(['/play think', second!.content, 'First, better'])
})

test('a message written just after a reply has ended stands behind those that waited for the end', async () => {
  await start(1)
  // As long as a queued message ever waits for its turn.
  vi.spyOn(Math, 'random').mockReturnValue(0.99)
  await phone.openTask('empty')
  await phone.send('/play think')
  await phone.send('First')
  const ended = new Promise<void>((resolve) => {
    const stop = phone.chat.core.harness.subscribe({
      turn({ event }) {
        if (event.type !== 'done') return
        stop()
        resolve()
      },
    })
  })
  await ended
  await phone.send('Second')
  await phone.untilIdle()
  expect(await askedIn('empty')).toEqual(['/play think', 'First', 'Second'])
})

test('a message that is back in the composer stays there while the reply goes on', async () => {
  await start(1)
  await phone.openTask('empty')
  const { composer } = phone.chat.core
  await phone.send('/play long 40')
  await phone.until(() => phone.lastReply?.content.includes('river'))
  await phone.send('And on Sunday?')
  await phone.until(({ outbox }) => outbox.some(({ note }) => note))
  phone.chat.sending.editQueued(phone.state.outbox[0]!)
  await phone.chat.sending.stop()
  await phone.untilIdle()

  const { id: continueAssistantMessageId } = phone.lastReply!
  await phone.chat.sending.submitComputerTurn({ content: '', continueAssistantMessageId })
  await phone.untilIdle()
  expect(phone.lastReply?.turnOutcome).toBe('complete')
  expect(composer.get().draft).toBe('And on Sunday?')
  await phone.chat.sending.sendDraft()
  await phone.untilIdle()
  expect(await askedIn('empty')).toEqual(['/play long 40', 'And on Sunday?'])
})

test('a spoken message belongs to the task that was open when it ended', async () => {
  await start()
  await phone.openTask('empty')
  let understand = (_text: string) => {}
  const sending = phone.chat.sending.sendSpoken(new Promise((resolve) => (understand = resolve)))
  await phone.chat.open('solar', '')
  const { composer } = phone.chat.core
  composer.set({ draft: 'Now', mode: 'edit' })
  understand('To the very end')
  await sending
  await phone.until(({ outbox }) => outbox.length === 0)
  expect(await askedIn('empty')).toEqual(['To the very end'])
  expect(composer.get()).toMatchObject({ draft: 'Now', mode: 'edit' })
})

test('a spoken message takes the photos along, also when it is written anew, and leaves what was typed', async () => {
  await start()
  await phone.openTask('empty')
  const { composer } = phone.chat.core
  const uploaded = await phone.upload()
  const photo: PickedImage = {
    localId: 'cat',
    mimeType: 'image/png',
    base64: '',
    fileName: 'cat.png',
    previewUrl: '',
    status: 'ready',
    progress: 100,
    uploaded,
  }
  composer.set({ draft: 'Later: the dog', images: [photo] })
  const speak = (words: string) => phone.chat.sending.sendSpoken(Promise.resolve(words))
  expect(await speak('Look at the cat')).toBe(true)
  await phone.untilIdle()
  const [question] = (await phone.record('empty')).messages
  expect(question).toMatchObject({ content: 'Look at the cat', images: [uploaded] })
  expect(composer.get()).toMatchObject({ draft: 'Later: the dog', images: [] })

  const rewindFromMessageId = question!.id
  await phone.chat.sending.submitComputerTurn({ content: 'Is it a cat?', rewindFromMessageId })
  await phone.untilIdle()
  const [anew] = (await phone.record('empty')).messages
  expect(anew).toMatchObject({ content: 'Is it a cat?', images: [uploaded] })

  // Who spoke is told what can't go out, and keeps the words.
  composer.set({ images: [{ ...photo, status: 'uploading' }] })
  expect(await speak('and the bird')).toBe(false)
  await phone.atDesk({ do: 'offline' })
  await phone.until(isOffline)
  expect(await speak('and the fish')).toBe(false)
  expect(composer.get()).toMatchObject({ draft: 'Later: the dog', images: [{ localId: 'cat' }] })
})

test.each([
  ['before the computer has answered', () => phone.until(({ outbox }) => outbox.length > 0)],
  ['while it waits for its turn', () => phone.until(({ outbox }) => outbox[0]?.note)],
])('a message that is taken back %s never goes out', async (_when, queued) => {
  await start(1)
  await phone.openTask('empty')
  await phone.send('/play think')
  await phone.atDesk({ do: 'delay', type: 'turn.submit', delayMs: 300 })
  const answered = phone.send('Never mind')
  await queued()
  phone.chat.sending.cancelQueued(phone.state.outbox[0]!)
  await answered
  // It would go out first.
  await phone.send('And then?')
  await phone.untilIdle()
  expect(await askedIn('empty')).toEqual(['/play think', 'And then?'])
})

test('a message that is taken back while the line is down does not go out when it is back', async () => {
  await start()
  await phone.openTask('empty')
  let lost = 0
  let isTakenBack = false
  spoilLine((frame) => {
    if (isTakenBack || frame.type !== 'turn.submit') return frame
    lost += 1
    return null
  })
  const sent = phone.send('Never mind')
  await eventually(() => expect(lost).toBe(1))
  await phone.cutLine()
  phone.chat.sending.cancelQueued(phone.state.outbox[0]!)
  isTakenBack = true
  await sent
  await phone.send('And then?')
  await phone.untilIdle()
  expect(await askedIn('empty')).toEqual(['And then?'])
})

test('a message that is taken back while its computer is bound anew does not go out after that', async () => {
  await start()
  await phone.openTask('empty')
  vi.spyOn(HostTurns.prototype, 'submit').mockImplementationOnce(() => {
    throw new HostRefusal('host_timeout')
  })
  const sent = phone.send('Never mind')
  await phone.until(({ outbox }) => outbox[0]?.isUnsure)
  let isBinding = false
  spoilLine((frame) => {
    isBinding ||= frame.type === 'host.bind'
    return frame
  })
  await phone.atDesk({ do: 'delay', type: 'host.bind', delayMs: 1500 })
  await phone.cutLine()
  await eventually(() => expect(isBinding).toBe(true))
  phone.chat.sending.cancelQueued(phone.state.outbox[0]!)
  await sent
  await phone.send('And then?')
  await phone.untilIdle()
  expect(await askedIn('empty')).toEqual(['And then?'])
})

test('a message that was taken back too late does not go out again with what is added to it', async () => {
  await start()
  await phone.openTask('empty')
  const { composer } = phone.chat.core
  let answer: (() => void) | undefined
  spoilLine((frame, socket) => {
    if (answer || frame.type !== 'turn.submit.result') return frame
    answer = () => socket.send(JSON.stringify(frame))
    return null
  })
  void phone.send('Hello')
  await eventually(() => expect(answer).toBeDefined())
  phone.chat.sending.editQueued(phone.state.outbox[0]!)
  composer.set({ draft: 'Hello\nand good night' })
  answer?.()
  await eventually(() => expect(composer.get().draft).toBe('and good night'))
  await phone.chat.sending.sendDraft()
  await phone.untilIdle()
  expect(await askedIn('empty')).toEqual(['Hello', 'and good night'])
})

test('an edit that was taken back too late leaves nothing to send again', async () => {
  await start()
  await phone.openTask('empty')
  await phone.send('Hello')
  await phone.untilIdle()
  spoilLine((frame) => (frame.type === 'turn.submit.result' ? null : frame))
  const { messages, messagesRevision } = phone.state.view!
  void phone.chat.sending.submitComputerTurn({
    content: 'Good night',
    rewindFromMessageId: messages[0]!.id,
    expectedRevision: messagesRevision,
  })
  phone.chat.sending.editQueued(phone.state.outbox[0]!)
  expect(phone.state.edit?.text).toBe('Good night')
  await phone.until(({ view }) => view?.messages[0]?.content === 'Good night')
  expect(phone.state.edit).toBeNull()
  expect(phone.chat.core.composer.get().draft).toBe('')
})

test('a task opens with the model that it was last written with', async () => {
  await start()
  const { composer } = phone.chat.core
  await phone.openTask('empty')
  composer.set({ modelId: 'studio-small', effort: '' })
  await phone.send('Hello')
  await phone.untilIdle()
  composer.set({ modelId: 'studio-large' })
  await phone.chat.open('empty', '')
  expect(composer.get().modelId).toBe('studio-small')
})

test('a text that the computer holds back is not lost', async () => {
  await start()
  await phone.openTask('solar')
  // The phone must not see it before it sends.
  const submit = phone.send('Shorter, please')
  await phone.atDesk({ do: 'write', sessionId: 'solar', text: 'I changed the report.' })
  await submit
  await phone.untilIdle()
  await phone.atDesk({ do: 'write', sessionId: 'solar', text: 'Once more.' })
  const { view } = phone.state
  phone.chat.core.store.set({ view: { ...view!, revision: 3 } })
  phone.chat.core.composer.set({ draft: 'And a chart' })
  await phone.chat.sending.sendDraft()
  await phone.until(({ errorText }) => errorText)
  expect(phone.chat.core.composer.get().draft).toBe('And a chart')
  await phone.chat.sending.sendDraft()
  await phone.untilIdle()
  expect(phone.chat.core.composer.get().draft).toBe('')
})

test('what the computer holds back is told where it was written, not in the task that is open', async () => {
  await start()
  await phone.openTask('solar')
  await phone.atDesk({ do: 'write', sessionId: 'solar', text: 'I changed the report.' })
  const { view } = phone.state
  phone.chat.core.store.set({ view: { ...view!, revision: 3 } })
  const submit = phone.send('Shorter, please')
  await phone.chat.open('empty', '')
  await submit
  expect(phone.state).toMatchObject({
    openSessionId: 'empty',
    errorText: null,
    outbox: [{ sessionId: 'solar', note: expect.any(String) }],
  })
})

test('what happened while the user looked at something else is there on return', async () => {
  await start()
  await phone.openTask('empty')
  await phone.send('/play ask')
  phone.putAway()
  await eventually(async () => {
    const { messages } = await phone.record('empty')
    expect(messages.at(-1)?.toolExecutions).toHaveLength(1)
  })
  phone.takeUp()
  await phone.until(({ question }) => question)
  phone.chat.prompts.answerQuestion([
    { questionId: 'route', selectedOptionIds: ['river'] },
    { questionId: 'extras', selectedOptionIds: ['swim'] },
  ])
  await phone.untilIdle()
  expect(phone.lastReply?.content).toContain('A swim in the lake')

  await phone.send('/play long 30')
  phone.putAway()
  const written = await eventually(async () => {
    const { messages } = await phone.record('empty')
    expect(messages.at(-1)?.turnOutcome).toBe('complete')
    return messages
  })
  phone.takeUp()
  await phone.untilIdle()
  expect(phone.state.view?.messages).toEqual(written)
})

test('what waits for a computer outlives the page that it was written on', async () => {
  await start(1)
  await phone.openTask('empty')
  const keep = () => keepOutbox(phone.chat.core, 'demo', phone.chat.sending.queueAgain)
  keep()
  await phone.send('/play think')
  await phone.send('And then?')
  const left = whatIsOpen(phone.chat.core, 'demo')
  phone.end()

  phone = new ComputerPhone(client)
  keep()
  await phone.chat.resume(JSON.parse(JSON.stringify(left)))
  await phone.untilIdle()
  expect(await askedIn('empty')).toEqual(['/play think', 'And then?'])
  expect(phone.state.view?.messages).toHaveLength(4)
})

test('a message of an earlier page that the computer refuses comes back with its images', async () => {
  await start()
  const image = { id: 'a', ref: 'orbel://private/v1/harness/gone', mimeType: 'image/png' }
  const { signedInAt } = client.getAuthStateSync()
  const place = { hostDeviceId: 'studio', sessionId: 'empty', expectedRevision: 1 }
  const turn = { ...place, signedInAt, pickedImages: [] }
  await phone.chat.resume({
    account: 'demo',
    isOpen: true,
    hostId: 'studio',
    sessionId: 'empty',
    outbox: [{ ...turn, intentId: 'i', content: 'Look at this', images: [image] }],
  })
  const { composer } = phone.chat.core
  await eventually(() => expect(composer.get().draft).toBe('Look at this'))
  expect(composer.get().images).toMatchObject([{ status: 'ready', uploaded: image }])
})

test('a second phone shows the question while the reply to it is written', async () => {
  await start()
  const other = new ComputerPhone(client, 'other')
  try {
    await phone.openTask('empty')
    await other.openTask('empty')
    await phone.send('/play ask')
    await other.until(({ question }) => question)
    expect(other.state.view?.messages.map(({ role }) => role)).toEqual(['user', 'assistant'])

    // The slower of two answers is no failure.
    await phone.until(({ question }) => question)
    const respond = vi.spyOn(other.chat.core.harness, 'respondPrompt')
    phone.chat.prompts.answerQuestion(null)
    other.chat.prompts.answerQuestion(null)
    await Promise.allSettled(respond.mock.results.map(({ value }) => value))
    await other.untilIdle()
    expect(other.state).toMatchObject({ errorText: null, question: null })
  } finally {
    other.end()
  }
})

test('what is being written anew goes on in the composer when another phone takes the message back', async () => {
  await start()
  const other = new ComputerPhone(client, 'other')
  try {
    await phone.openTask('empty')
    await phone.send('Hello')
    await phone.untilIdle()
    await other.openTask('empty')
    const { id: messageId } = phone.state.view!.messages[0]!
    phone.chat.core.store.set({ edit: { messageId, text: 'Hello, dear' } })
    await other.chat.sending.submitComputerTurn({ content: 'Hi', rewindFromMessageId: messageId })
    await phone.until(({ edit }) => !edit)
    expect(phone.chat.core.composer.get().draft).toBe('Hello, dear')
  } finally {
    other.end()
  }
})

test('a phone that was one too many gets in once another has left', async () => {
  await start()
  const second = new ComputerPhone(client, 'second')
  await phone.until(({ hosts }) => hosts.length > 0)
  await second.until(({ hosts }) => hosts.length > 0)
  const third = new ComputerPhone(client, 'third')
  try {
    await third.until(({ errorText }) => errorText?.includes('最多 2 个'))
    // Its network comes back: some relays would shut out one of the two others for it.
    await third.chat.core.harness.connectNow()
    expect(third.state.linkStatus).toBe('offline')
    second.end()
    // The relay may not know yet that the other one has gone.
    await eventually(() => {
      if (third.state.errorText) third.chat.connectAgain()
      expect(third.state.hosts).not.toEqual([])
    })
  } finally {
    third.end()
  }
})

test('the help for a computer that is away goes when the computer is back', async () => {
  await start()
  await phone.openTask('empty')
  await phone.atDesk({ do: 'offline' })
  await phone.until(({ isComputerOffline }) => isComputerOffline)
  await phone.send('Hello')
  expect(phone.state.isOfflineSheetOpen).toBe(true)
  await phone.atDesk({ do: 'online' })
  await phone.until(({ isComputerOffline }) => !isComputerOffline)
  expect(phone.state.isOfflineSheetOpen).toBe(false)
})

test('a file comes once, and again after it has changed', async () => {
  await start()
  await phone.openTask('solar')
  const { files } = phone.chat
  const reads = vi.spyOn(phone.chat.core.harness, 'readWorkspaceFile')
  const item = () => files.store.get().items.find(({ path }) => path === 'report.md')
  const open = async () => {
    await eventually(() => expect(item()).toBeDefined())
    files.store.set({ preview: null })
    files.open(item()!)
    await eventually(() => expect(files.store.get().preview).not.toBeNull())
    return files.store.get().preview?.content
  }
  expect(await open()).toContain('467')
  expect(await open()).toContain('467')
  expect(reads).toHaveBeenCalledOnce()
  await phone.atDesk({ do: 'file', sessionId: 'solar', path: 'report.md', text: '501 kWh' })
  await eventually(() => expect(item()?.downloadState).toBe('pending'))
  expect(await open()).toBe('501 kWh')
})

test('the password opens a computer without ever leaving the phone', async () => {
  const frames: string[] = []
  const send = WebSocket.prototype.send
  vi.spyOn(WebSocket.prototype, 'send').mockImplementation(function (this: WebSocket, ...sent) {
    frames.push(String(sent[0]))
    Reflect.apply(send, this, sent)
  })
  await start()
  await phone.until(({ hosts }) => hosts.length === 2)
  const { passwords } = phone.chat
  const asked = (kind?: string) =>
    eventually(() => {
      const { request, isVerifying } = passwords.store.get()
      expect(isVerifying).toBe(false)
      expect(request?.notice?.kind).toBe(kind)
      expect(request?.hostName).toBe('Office PC')
    })

  const bound = phone.chat.bindHost('office')
  await asked()
  passwords.submit('wrong-password')
  await asked('invalid')
  passwords.submit(DEMO_PASSWORD)
  await bound
  expect(phone.state.catalog?.hostDeviceId).toBe('office')
  expect(passwords.store.get().request).toBeNull()

  // A short loss of the line needs no password.
  await phone.cutLine()
  await phone.until(({ linkStatus }) => linkStatus === 'online')
  await eventually(() => expect(phone.chat.core.harness.getBoundDeviceId()).toBe('office'))
  expect(passwords.store.get().request).toBeNull()

  const { localStorage } = globalThis
  const stored = Array.from({ length: localStorage.length }, (_, index) =>
    localStorage.getItem(localStorage.key(index) ?? ''),
  )
  const left = [...frames, ...stored].join('\n')
  expect(frames.join('\n')).toContain('"proof"')
  for (const secret of ['wrong-password', DEMO_PASSWORD]) expect(left).not.toContain(secret)
})

test('a computer with an older program makes new tasks too', async () => {
  await start()
  await phone.until(({ hosts }) => hosts.length === 2)
  const bound = phone.chat.bindHost('office')
  await eventually(() => expect(phone.chat.passwords.store.get().request).not.toBeNull())
  phone.chat.passwords.submit(DEMO_PASSWORD)
  await bound
  await phone.chat.create()
  await phone.send('Hello')
  await phone.untilIdle()
  expect(phone.state.catalog?.sessions.some(({ title }) => title === 'Hello')).toBe(true)
})

/** Knows the password of the other computer, and is back on the first. */
async function visitOffice(): Promise<void> {
  await phone.until(({ hosts }) => hosts.length === 2)
  const bound = phone.chat.bindHost('office')
  await eventually(() => expect(phone.chat.passwords.store.get().request).not.toBeNull())
  phone.chat.passwords.submit(DEMO_PASSWORD)
  await bound
}

test('a computer whose password the user does not give leaves the one before as it was', async () => {
  await start(0.3)
  await phone.openTask('empty')
  await phone.send('/play think')
  const bound = phone.chat.bindHost('office')
  await eventually(() => expect(phone.chat.passwords.store.get().request).not.toBeNull())
  phone.chat.passwords.cancel()
  await bound
  await phone.chat.open('empty', '')
  await phone.send('And then?')
  await phone.untilIdle()
  expect(await askedIn('empty')).toEqual(['/play think', 'And then?'])

  await phone.cutLine()
  await eventually(() => expect(phone.chat.core.harness.getBoundDeviceId()).toBe('studio'))
})

test.each([
  ['before the password goes out', async () => phone.cutLine()],
  [
    'before the computer has answered',
    async () => {
      let isCut = false
      spoilLine((frame, socket) => {
        if (isCut || !isRecord(frame.payload) || !frame.payload.proof) return frame
        isCut = true
        socket.terminate()
        return null
      })
    },
  ],
])('the right password opens a computer though the line breaks %s', async (_when, cut) => {
  await start()
  await phone.openTask('empty')
  const bound = phone.chat.bindHost('office')
  await eventually(() => expect(phone.chat.passwords.store.get().request).not.toBeNull())
  await cut()
  phone.chat.passwords.submit(DEMO_PASSWORD)
  await bound
  expect(phone.state).toMatchObject({ errorText: null, catalog: { hostDeviceId: 'office' } })
})

test.each([
  ['the user has gone back', () => phone.chat.bindHost('studio')],
  ['the user was told that it does not answer', (told: Promise<void>) => told],
])(
  'a computer that opens only after %s gets nothing that is meant for the other one',
  async (_when, goOn) => {
    await start()
    await visitOffice()
    await phone.openTask('empty')
    shortenWaits(22_000, 3000)
    const { check } = AccessPassword.prototype
    let decide: (() => void) | undefined
    vi.spyOn(AccessPassword.prototype, 'check').mockImplementation(async function (
      this: AccessPassword,
      ...given
    ) {
      if (given[0]) await new Promise<void>((resolve) => (decide = resolve))
      return Reflect.apply(check, this, given)
    })
    const late = phone.chat.bindHost('office')
    await eventually(() => expect(decide).toBeDefined())
    await goOn(late)
    await eventually(() => expect(phone.chat.core.harness.getBoundDeviceId()).toBe('studio'))
    decide?.()
    await late
    await eventually(async () => {
      await phone.chat.open('empty', '')
      expect(phone.state.view?.session.id).toBe('empty')
    })
  },
)

test('a computer that does not answer complains only while it is the chosen one', async () => {
  await start()
  await phone.until(({ hosts }) => hosts.length === 2)
  shortenWaits(22_000, 1000)
  await phone.atDesk({ do: 'delay', type: 'host.bind', delayMs: 30_000 })
  const silent = phone.chat.bindHost('office')
  await phone.chat.bindHost('studio')
  await silent
  expect(phone.state).toMatchObject({ errorText: null, catalog: { hostDeviceId: 'studio' } })
  await phone.atDesk({ do: 'delay', type: 'host.bind', delayMs: 30_000 })
  await phone.chat.bindHost('office')
  expect(phone.state.errorText).not.toBeNull()
})

test('a message reaches the computer that it was written for, though the user looks at another', async () => {
  await start(0.3)
  await visitOffice()
  await phone.openTask('empty')
  await phone.send('/play think')
  await phone.atDesk({ do: 'delay', type: 'turn.submit', delayMs: 300 })
  const waiting = phone.send('Queued')
  vi.spyOn(phone.chat.core.harness, 'submit').mockRejectedValueOnce(makeTimeoutError())
  const lost = phone.send('Lost on the way')
  await phone.chat.bindHost('office')
  await waiting
  await eventually(() =>
    expect(phone.state.outbox.every(({ note, isUnsure }) => note || isUnsure)).toBe(true),
  )
  await phone.openTask('empty')
  await lost
  await phone.untilIdle()
  expect(await askedIn('empty')).toEqual(['/play think', 'Queued', 'Lost on the way'])
})

test('a message that got no answer is not overtaken by the next one', async () => {
  await start()
  await phone.openTask('empty')
  vi.spyOn(phone.chat.core.harness, 'submit').mockRejectedValueOnce(makeTimeoutError())
  const first = phone.send('First')
  await Promise.all([first, phone.send('Second')])
  await phone.untilIdle()
  expect(await askedIn('empty')).toEqual(['First', 'Second'])
})

test('what was on its way when the line broke goes out again as soon as the line is back', async () => {
  await start()
  await phone.openTask('empty')
  const lost = ['turn.submit', 'session.open']
  spoilLine((frame) => {
    if (!lost.includes(frame.type)) return frame
    lost.splice(lost.indexOf(frame.type), 1)
    return null
  })
  let hasGivenUp = false
  phone.chat.core.store.subscribe(() => {
    hasGivenUp ||= phone.state.outbox.some(({ isUnsure }) => isUnsure)
  })
  void phone.send('First')
  void phone.send('Second')
  const opened = phone.chat.core.harness.openSession('solar')
  await eventually(() => expect(lost).toEqual([]))
  await phone.cutLine()
  expect((await opened).session.id).toBe('solar')
  await phone.untilIdle()
  expect(await askedIn('empty')).toEqual(['First', 'Second'])
  expect(hasGivenUp).toBe(false)
})

test('an answer that names only its message counts: the computer would do the same again and again', async () => {
  await start()
  await phone.openTask('empty')
  spoilLine(({ id, ...frame }) => (frame.type === 'turn.submit.result' ? frame : { id, ...frame }))
  await phone.send('Hello')
  await phone.untilIdle()
  expect(await askedIn('empty')).toEqual(['Hello'])
})

test('a line that has died in silence is given up, and the message goes out by a new one', async () => {
  await start()
  await phone.openTask('empty')
  shortenWaits(16_000, 300)
  let dead: WebSocket | undefined
  spoilLine((frame, socket) => {
    if (frame.type === 'turn.submit') dead ??= socket
    return socket === dead ? null : frame
  })
  await phone.send('Hello')
  await phone.untilIdle()
  expect(await askedIn('empty')).toEqual(['Hello'])
})

function hastenPings(): void {
  const { setInterval: repeat } = globalThis
  vi.spyOn(globalThis, 'setInterval').mockImplementation(((run: () => void, ms?: number) =>
    repeat(run, ms === 15_000 ? 200 : ms)) as typeof repeat)
}

test('a line that dies as soon as it is up is given up, though nothing has come by any line yet', async () => {
  hastenPings()
  let first: WebSocket | undefined
  spoilLine((frame, socket) => {
    if (frame.type === 'presence.snapshot') first ??= socket
    return socket === first ? null : frame
  })
  await start()
  await phone.until(({ hosts }) => hosts.length > 0)
})

test('a line that has died in the sleep of the phone is given up as soon as that wakes', async () => {
  const lines = new Set<WebSocket>()
  let dead = new Set<WebSocket>()
  spoilLine((frame, socket) => {
    lines.add(socket)
    return dead.has(socket) ? null : frame
  })
  let endWait = () => {}
  const { setTimeout: wait } = globalThis
  const takeWait = (run: () => void, ms?: number, ...args: []) => {
    if (ms !== 4_000) return wait(run, ms, ...args)
    endWait = run
  }
  vi.spyOn(globalThis, 'setTimeout').mockImplementation(takeWait as typeof wait)
  await start()
  await phone.openTask('empty')
  const { harness } = phone.chat.core
  const { now } = Date
  const wakeAfter = (ms: number) => {
    vi.spyOn(Date, 'now').mockImplementation(() => now() + ms)
    harness.checkLine()
  }
  wakeAfter(60_000)
  await harness.openSession('empty')
  endWait()
  expect(harness.isLive()).toBe(true)

  dead = new Set(lines)
  // The user is back after five seconds: what they are sending may hold up the answer.
  wakeAfter(65_000)
  endWait()
  expect(harness.isLive()).toBe(true)
  wakeAfter(120_000)
  void phone.send('Good morning')
  endWait()
  await phone.untilIdle()
  expect(await askedIn('empty')).toEqual(['Good morning'])
})

test('a reply goes on by a new line where the old one has died in silence', async () => {
  hastenPings()
  const known = new Set<WebSocket>()
  let dead = new Set<WebSocket>()
  spoilLine((frame, socket) => {
    known.add(socket)
    return dead.has(socket) ? null : frame
  })
  await start(1)
  await phone.openTask('empty')
  await phone.send('/play long 40')
  await phone.until(() => phone.lastReply?.content.includes('river'))
  dead = new Set(known)
  const { length } = phone.lastReply!.content
  await phone.until(() => phone.lastReply!.content.length > length + 300)
})

test('once the network is back, no try from before it has to fail and wait first', async () => {
  await start()
  await phone.openTask('empty')
  const { harness } = phone.chat.core
  const { WebSocket: Socket } = globalThis
  const hopeless: HopelessSocket[] = []
  class HopelessSocket {
    static OPEN = Socket.OPEN
    onclose = () => {}
    close = () => {}
    constructor(url: string) {
      // The clients of earlier tests look for the news of their servers.
      if (url.includes('/harness/')) hopeless.push(this)
    }
  }
  vi.stubGlobal('WebSocket', HopelessSocket)
  await phone.cutLine()
  const early = expect(harness.connectNow()).rejects.toThrow()
  await eventually(() => expect(hopeless).toHaveLength(1))
  vi.stubGlobal('WebSocket', Socket)
  const connected = harness.connectNow()
  hopeless[0]?.onclose()
  await early
  await connected
  expect(harness.isLive()).toBe(true)
})

test('a message counts as taken when it is on the disk of the server', async () => {
  await start()
  await phone.openTask('empty')
  const writing = vi.spyOn(PendingWrites.prototype, 'writeNow').mockImplementation(() => {
    throw new ApiError(503, 'The disk is full', 'NOT_SAVED')
  })
  void phone.send('Hello')
  await phone.until(({ outbox }) => outbox.some(({ isUnsure }) => isUnsure))
  writing.mockRestore()
  await phone.untilIdle()
  expect(await askedIn('empty')).toEqual(['Hello'])
})

test('a stop holds though the line is down, and ends no other reply', async () => {
  await start(1)
  await phone.openTask('empty')
  await phone.send('/play long 60')
  await phone.until(() => phone.lastReply?.content.includes('river'))
  const { turnId } = phone.state.view!.activeTurn!
  phone.putAway()
  void phone.chat.sending.stop()
  phone.takeUp()
  await phone.untilIdle()
  expect(phone.lastReply?.turnOutcome).toBe('stopped')

  await phone.send('/play think')
  await phone.chat.core.harness.cancel('empty', turnId)
  await phone.untilIdle()
  expect(phone.lastReply?.turnOutcome).toBe('complete')
})

test('a question stays, though an older view of its task comes after it', async () => {
  await start(0.3)
  await phone.openTask('empty')
  const opened = vi.spyOn(phone.chat.core.harness, 'openSession')
  await phone.atDesk({ do: 'delay', type: 'session.open', delayMs: 2500 })
  await phone.send('/play ask')
  await phone.until(({ question }) => question)
  await Promise.all(opened.mock.results.map(({ value }) => value))
  expect(phone.state.question).not.toBeNull()
})
