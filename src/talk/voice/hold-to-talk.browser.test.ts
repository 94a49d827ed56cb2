import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { type Translate, translate } from '@/foundation/i18n/translate'
import { type Host, setHost } from '@/platform/host'
import { createHoldToTalk, type HoldToTalk } from './hold-to-talk'
import { openMicrophone } from './microphone-audio'

const closeMicrophone = vi.fn()
vi.mock('./microphone-audio', () => ({ openMicrophone: vi.fn(async () => closeMicrophone) }))

/** The speech recognition, as the app sees it. */
class Service {
  static last: Service | undefined
  static readonly OPEN = 1
  readyState = 1
  readonly sent: unknown[] = []
  onmessage: ((event: { data: string }) => void) | null = null
  onclose: (() => void) | null = null
  onerror: (() => void) | null = null

  constructor(readonly url: string) {
    Service.last = this
  }
  send(message: unknown) {
    this.sent.push(message)
  }
  close() {
    this.readyState = 3
  }
  say(answer: object | string) {
    const data = typeof answer === 'string' ? answer : JSON.stringify({ code: 0, ...answer })
    this.onmessage?.({ data })
  }
  hear(text: string, slice_type = 1) {
    this.say({ result: { voice_text_str: text, slice_type } })
  }
}

const options = {
  auth: { webUrl: 'https://server', accessToken: 'token' },
  enabled: true,
  quotaExceeded: false,
  onFillDraft: vi.fn(),
  onSendText: vi.fn(),
  onCredentialIssued: vi.fn(),
  onQuotaExceededFromServer: vi.fn(),
  t: ((key, variables) => translate('en', key, variables)) satisfies Translate,
}
let credential = () => new Response('{"url":"wss://speech","voiceId":"v"}')
let hold: HoldToTalk
let field: HTMLTextAreaElement

beforeEach(() => {
  vi.useFakeTimers()
  setHost({} as Host)
  vi.stubGlobal('WebSocket', Service)
  vi.stubGlobal('fetch', async () => credential())
  vi.spyOn(console, 'warn').mockImplementation(() => {})
  Service.last = undefined
  hold = createHoldToTalk(() => options)
  field = document.body.appendChild(document.createElement('textarea'))
})
afterEach(() => {
  hold.cancel()
  field.remove()
  vi.useRealTimers()
  vi.unstubAllGlobals()
  vi.clearAllMocks()
  Object.assign(options, { quotaExceeded: false })
})

const pointer = (type: string, y = 500, target: EventTarget = window, x = 100) =>
  target.dispatchEvent(
    new PointerEvent(type, { bubbles: true, pointerId: 1, clientX: x, clientY: y }),
  )
const state = () => hold.store.get().holdState

const touch = () =>
  hold.beginHold(new PointerEvent('pointerdown', { pointerId: 1, clientY: 500 }), 'send')

/** Resolves when the app has reached the service. */
async function press(): Promise<Service> {
  Service.last = undefined
  touch()
  return vi.waitUntil(() => Service.last, 25_000)
}

async function speak(): Promise<Service> {
  const service = await press()
  service.say({})
  await vi.waitUntil(() => state() !== 'connecting', 25_000)
  return service
}

/** What the finger's release has sent, or put into the draft. */
const sent = () => Promise.all(options.onSendText.mock.calls.map(([text]) => text))
const filled = () => Promise.all(options.onFillDraft.mock.calls.map(([text]) => text))

test('sends what was said when the finger is lifted, with the words that were still on their way', async () => {
  const service = await speak()
  expect(state()).toBe('listening')
  service.hear('One.', 2)
  service.hear('Tw')
  service.say('no JSON')
  service.hear('Two.', 2)
  service.hear('Thr')
  expect(hold.store.get().liveText).toBe('One.Two.Thr')

  pointer('pointerup')
  expect(closeMicrophone).toHaveBeenCalled()
  expect(service.sent).toEqual(['{"type":"end"}'])
  // The next touch of the page is none of its business.
  pointer('pointermove')
  pointer('pointerup')
  service.hear('Three.', 2)
  expect(hold.store.get()).toMatchObject({ holdState: 'finishing', liveText: 'One.Two.Three.' })
  service.say({ final: 1 })
  expect(await sent()).toEqual(['One.Two.Three.'])
  expect([state(), hold.store.get().liveText]).toEqual(['idle', ''])
  expect(service.readyState).toBe(3)
})

test.each<[string, (service: Service) => unknown]>([
  ['fails', (service) => service.say({ code: 4008, message: 'ASR timeout' })],
  ['hangs up', (service) => service.onclose?.()],
  ['says nothing more', () => vi.advanceTimersByTimeAsync(1500)],
  ['is needed for the next press', () => touch()],
  ['is left with its chat', () => hold.cancel()],
  ['is left with the app', () => document.dispatchEvent(new Event('visibilitychange'))],
])('the last words are waited for until the service %s', async (_what, end) => {
  const service = await speak()
  service.hear('Half a sen')
  pointer('pointerup')
  expect(state()).toBe('finishing')
  await end(service)
  expect(await sent()).toEqual(['Half a sen'])
  expect(hold.store.get()).toMatchObject({ liveText: '', errorToast: null })
})

test('drops it when the finger slides up and stays there', async () => {
  const service = await speak()
  service.hear('No')
  pointer('pointermove', 428)
  expect(state()).toBe('cancelling')
  pointer('pointermove', 429)
  expect(state()).toBe('listening')
  pointer('pointermove', 400)
  pointer('pointerup', 400)
  expect([state(), hold.store.get().liveText]).toEqual(['idle', ''])
  expect(options.onSendText).not.toHaveBeenCalled()
})

test('released before anyone listens, it never opens the microphone', async () => {
  const service = await press()
  pointer('pointerup')
  service.say({})
  await vi.advanceTimersByTimeAsync(100)
  expect(state()).toBe('idle')
  expect(openMicrophone).not.toHaveBeenCalled()
})

test('released while the user is asked for the microphone, it lets go of it at once', async () => {
  let allow = () => {}
  vi.mocked(openMicrophone).mockImplementationOnce(
    () =>
      new Promise((resolve) => {
        allow = () => resolve(closeMicrophone)
      }),
  )
  const service = await press()
  service.say({})
  await vi.waitUntil(() => vi.mocked(openMicrophone).mock.calls.length, 25_000)
  pointer('pointerup')
  expect(closeMicrophone).not.toHaveBeenCalled()
  allow()
  await vi.waitUntil(() => closeMicrophone.mock.calls.length, 25_000)
  expect(state()).toBe('idle')
})

test.each<[string, (service: Service) => unknown]>([
  ['a failure', (service) => service.say({ code: 4008, message: 'ASR timeout' })],
  ['a broken line', (service) => service.onclose?.()],
])('%s ends the press, and what was said is kept; the next press works', async (_what, fail) => {
  const service = await speak()
  service.hear('Dear')
  fail(service)
  expect(await filled()).toEqual(['Dear'])
  expect([state(), hold.store.get().errorToast]).toEqual([
    'idle',
    'Speech recognition failed. Please try again.',
  ])
  pointer('pointerup')
  await vi.advanceTimersByTimeAsync(2600)
  expect(hold.store.get().errorToast).toBeNull()

  vi.mocked(openMicrophone).mockRejectedValueOnce(new DOMException('Permission denied'))
  await speak()
  expect(hold.store.get().errorToast).toMatch(/microphone/i)
  for (const noDevice of [
    new DOMException('', 'NotFoundError'),
    new OverconstrainedError('', 'Invalid constraint'),
  ]) {
    vi.mocked(openMicrophone).mockRejectedValueOnce(noDevice)
    await speak()
    expect(hold.store.get().errorToast).toMatch(/^Can't listen/)
  }
  await speak()
  expect(state()).toBe('listening')
})

test('a spent quota shows a banner, whether the app knows of it or the server says so', async () => {
  credential = () => new Response('{"asr":{"limit":9,"used":9}}', { status: 429 })
  touch()
  await expect
    .poll(() => options.onQuotaExceededFromServer)
    .toHaveBeenCalledWith(expect.objectContaining({ remaining: 0 }))
  expect(hold.store.get()).toMatchObject({ quotaBanner: true, errorToast: null })
  credential = () => new Response('{"url":"wss://speech","voiceId":"v"}')
  await vi.advanceTimersByTimeAsync(3200)
  expect(hold.store.get().quotaBanner).toBe(false)

  options.quotaExceeded = true
  touch()
  await vi.advanceTimersByTimeAsync(100)
  expect([hold.store.get().quotaBanner, Service.last]).toEqual([true, undefined])
})

test('only a long, still press on an empty field listens', async () => {
  const unbind = hold.bindInputLongPress(field, {})
  const tap = vi.fn()
  field.parentElement?.addEventListener('click', tap)
  const pressField = async (meanwhile: () => void) => {
    pointer('pointerdown', 500, field)
    await vi.advanceTimersByTimeAsync(400)
    meanwhile()
    await vi.advanceTimersByTimeAsync(100)
    return state()
  }
  expect(await pressField(() => pointer('pointerup', 500, field))).toBe('idle')
  expect(await pressField(() => pointer('pointermove', 500, field, 119))).toBe('idle')
  field.click()
  expect(tap).toHaveBeenCalledTimes(1)

  expect(await pressField(() => pointer('pointermove', 482, field))).toBe('connecting')
  const service = await vi.waitUntil(() => Service.last, 25_000)
  service.say({})
  await vi.waitUntil(() => state() === 'listening', 25_000)
  service.hear('Hello')
  pointer('pointerup', 500, field)
  field.click()
  service.say({ final: 1 })
  expect(await filled()).toEqual(['Hello'])
  expect(tap).toHaveBeenCalledTimes(1)

  field.value = 'Written'
  expect(await pressField(() => {})).toBe('idle')
  field.value = ''
  unbind()
  expect(await pressField(() => {})).toBe('idle')
})
