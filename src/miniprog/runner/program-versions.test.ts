/*
 * Plays scripted stories of a user, a changing program and its service through a real
 * ProgramSession, once with a service that looks at versions and once with one that doesn't. A
 * step is a deed on the phone, a change of the program or a circumstance of the service; the clock
 * then moves on by one second, and what the phone sees is compared with the text of the step.
 * Service and phone are joined by the client, and both note what was agreed to, so that the end of
 * a story can hold the two lists against each other.
 */
import { afterEach, beforeEach, describe, expect, test, vi } from 'vitest'
import type { MiniprogRequest } from '@/api/miniprog/host-api'
import type { MiniprogHostResponse } from '@/api/miniprog/requests'
import { asPlainObject } from '@/foundation/values/json-values'
import { QuestionQueue } from '../bridge/question-queue'
import { createMemoryCache } from '../offline/offline-cache'
import { createMiniprogClient, type MiniprogClient } from '../service/miniprog-client'
import { hasUpdate, ProgramSession } from './program-session'

/** A program whose files change, at a service that looks at versions or has never heard of them. */
function openService(knowsVersions: boolean) {
  const agreed: string[] = []
  /** One that looks at versions asks for each of them anew. */
  const agreement = () => (knowsVersions ? `${service.version} ` : '') + service.needs
  // Holds keys such as "1 vault" with versions and "vault" without. After a rewrite that needs the
  // same, "2 vault" is missing and the question comes again, while plain "vault" is still found.
  const agreements = new Set<string>()
  // The steps write into this object while the session runs. A delay of 100 ms lets several
  // requests in a row finish within the second of a step.
  const service = { version: 1, needs: '', isOffline: false, hasReport: true, delayMs: 100, agreed }
  const refused: MiniprogHostResponse = {
    ok: false,
    status: 409,
    error: 'Changed',
    code: 'VERSION_CHANGED',
  }

  // Without versions, pages and reports carry no mark of the files they belong to; the manifest
  // below has its updatedAt in both cases.
  const marked = (answer: object) =>
    knowsVersions ? { ...answer, updatedAt: service.version } : answer

  function answer({ method, path, body }: MiniprogRequest): MiniprogHostResponse {
    const { version, needs } = service
    if (method === 'POST') {
      const wanted = asPlainObject(body)?.updatedAt
      // The comparison is strict and with text: for version 1 the body must say "1", and the
      // number 1 would be refused like an old version.
      if (knowsVersions && wanted !== String(version)) return refused
      if (needs) agreed.push(needs)
      agreements.add(agreement())
      return { ok: true, data: {} }
    }
    if (path.includes('/page')) {
      // Takes the last letter of the address, so page names must be one letter long and the name
      // must come last in the query.
      const name = path.slice(-1)
      const slots = { token: 'T', env: 'E', theme: 'S' }
      return { ok: true, data: marked({ page: name, html: `${name}${version}`, slots }) }
    }
    if (path.includes('/capabilities')) {
      // Looks at the needs themselves and not at the items, as splitting an empty text still gives
      // one item, with an empty name.
      const needsConfirm = needs !== '' && !agreements.has(agreement())
      const items = needs.split(' ').map((name) => ({ name, reason: 'x' }))
      return { ok: true, data: marked({ host: 'web', lastHost: null, needsConfirm, items }) }
    }
    // The version in the manifest stays "1" through a change; updatedAt is what tells the new
    // files from the old.
    const manifest = { pkg: 'own', name: 'Own', version: '1', pages: ['a', 'b'], hosts: ['web'] }
    return { ok: true, data: { manifest, updatedAt: version } }
  }

  async function miniprogRequest(request: MiniprogRequest): Promise<MiniprogHostResponse> {
    const { isOffline, hasReport, delayMs } = service
    // Answered before the delay, so a change during the wait doesn't reach a request under way.
    // For the same reason a POST is noted down even if its answer is then lost.
    const given = answer(request)
    await new Promise((resolve) => setTimeout(resolve, delayMs))
    const isLost = isOffline || (!hasReport && request.path.includes('/capabilities'))
    return isLost ? { ok: false, status: 0, error: 'Gone', code: 'NETWORK_ERROR' } : given
  }
  return { service, client: createMiniprogClient({ miniprogRequest }) }
}

/** A user who reads every list, and answers it as it stands. */
function openPhone(client: MiniprogClient) {
  // Outlives the session: open makes a new session and a new queue around this same cache, which
  // is how a story can close the program and find its stored version offline.
  const store = createMemoryCache()
  const agreed: string[] = []
  let questions: QuestionQueue
  let session: ProgramSession
  const asked = () => {
    const { shown } = questions.store.get()
    return shown?.kind === 'host' ? shown : null
  }
  const needs = () =>
    asked()
      ?.report.items.map(({ name }) => name)
      .join(' ')
  return {
    agreed,
    open() {
      questions = new QuestionQueue()
      session = new ProgramSession('own', 'web', {
        client,
        store,
        questions,
        t: (key) => key,
        environment: () => ({ tzOffsetMinutes: 0, theme: 'dark', locale: 'en' }),
        toast: () => {},
        leave: () => {},
      })
      // No frame is here to report that its page is ready, so the phone does it for a load that
      // isn't ready yet. It must subscribe before the loading starts, or it could miss the first
      // one.
      session.store.subscribe(() => {
        const { load } = session.store.get()
        if (load && !load.isReady) session.markReady()
      })
      void session.loadBundle()
    },
    close: () => session.end(),
    look: () => void session.loadBundle({ background: true }),
    update: () => session.applyUpdate(),
    retry: () => void session.reload(),
    'go to b': () => session.navigate('b', {}),
    yes() {
      const question = asked()
      if (!question) throw new Error('Nothing is asked')
      // The list has to be noted before the answer is given, since it is read from the question
      // that is still shown.
      agreed.push(needs() ?? '')
      questions.answer(question, true)
    },
    /** A page such as "a1", with a star for a newer version; or what is asked for, or what went wrong. */
    sees() {
      const state = session.store.get()
      // A question hides the page behind it, so the text is "ai net?" even while a1 is still
      // loaded underneath.
      if (asked()) return `${needs()}?`
      const { source = '', version = '' } = state.load ?? {}
      // The page's source ends with the version it was made from. "a2" loaded as version "2" reads
      // "a2", but "a2" loaded as version "1" reads "a2 with the rights of 1" and fails the step.
      // With nothing loaded, both are empty and so is the text.
      const page = source.endsWith(version) ? source : `${source} with the rights of ${version}`
      return `${state.error ?? page}${hasUpdate(state) ? '*' : ''}`
    },
  }
}

/**
 * What remains are the methods that a step can call by name without arguments; a new helper on the
 * phone that isn't a deed must be excluded here too.
 */
type Deed = Exclude<keyof ReturnType<typeof openPhone>, 'agreed' | 'sees'>
/**
 * Each entry is laid over the service as it stands, so circumstances add up until another one sets
 * the same member. To wait changes nothing and only lets the clock run.
 */
const CIRCUMSTANCES = {
  'go offline': { isOffline: true },
  'lose the report': { hasReport: false },
  'find the report': { hasReport: true },
  'slow down': { delayMs: 5000 },
  wait: {},
}
const isCircumstance = (deed: string): deed is keyof typeof CIRCUMSTANCES => deed in CIRCUMSTANCES
/**
 * The third text replaces the second where the service knows no versions; left out, the second
 * holds for both. A step with neither is carried out without a check.
 */
type Step = [
  deed: Deed | 'change' | keyof typeof CIRCUMSTANCES,
  sees?: string,
  withoutVersions?: string,
]

/** The program asks for the model, and gets it. */
const AGREED: Step[] = [
  ['open', 'ai?'],
  ['yes', 'a1'],
]
/** Then somebody changes it while its page is open. */
const UPDATE_OFFERED: Step[] = [...AGREED, ['change'], ['look', 'a1*']]

// Must come before the service is asked anything, because its delays have to run on the clock that
// the steps move.
beforeEach(() => vi.useFakeTimers())
afterEach(() => vi.useRealTimers())

describe.each([
  ['a service with versions', true],
  ['one without', false],
])('with %s', (_, knowsVersions) => {
  // The times follow from the steps: on the slow line an answer takes 5000 ms, so the stored a1 is
  // expected four seconds after opening, and its star with the fifth, when the service has
  // answered.
  test.each<[title: string, needs: string, newNeeds: string, steps: Step[]]>([
    [
      'an update asks, though the version before had nothing to ask',
      '',
      'net',
      [['open', 'a1'], ['close'], ['change'], ['open', 'a1*'], ['update', 'net?'], ['yes', 'a2']],
    ],
    [
      'the user agrees to the list that they have read',
      'ai',
      'ai net',
      [['open', 'ai?'], ['change'], ['yes', 'ai net?'], ['yes', 'a2']],
    ],
    [
      'a page in use goes on, and its update opens as what it is',
      'ai',
      'ai net',
      [...UPDATE_OFFERED, ['update', 'ai net?'], ['yes', 'a2']],
    ],
    [
      'a page of the new version brings that version, after its question',
      'ai',
      'ai net',
      [...AGREED, ['change'], ['go to b', 'ai net?'], ['yes', 'b2']],
    ],
    [
      'offline, the version opens that has run, whatever has been heard of since',
      'ai',
      'ai net',
      [...UPDATE_OFFERED, ['close'], ['go offline'], ['open', 'a1']],
    ],
    [
      'a program that is rewritten gets at nothing that was opened for it before',
      'vault',
      'vault',
      [['open', 'vault?'], ['yes', 'a1'], ['change'], ['look', 'a1*'], ['update', 'vault?', 'a2']],
    ],
    [
      'the next time, what has waited comes first',
      'ai',
      'ai net',
      [...UPDATE_OFFERED, ['close'], ['open', 'ai net?'], ['yes', 'a2']],
    ],
    [
      'offline, the version opens that the user has agreed to, though the next one has asked',
      'ai',
      'ai net',
      [...UPDATE_OFFERED, ['update', 'ai net?'], ['close'], ['go offline'], ['open', 'a1']],
    ],
    [
      'on a slow line, the old version does not keep the user waiting, and the next one is offered',
      'ai',
      'ai net',
      [
        ...UPDATE_OFFERED,
        ['close'],
        ['slow down'],
        ['open', ''],
        ['wait'],
        ['wait'],
        ['wait', 'a1'],
        ['wait', 'a1*'],
      ],
    ],
    [
      'what could not be asked at the start is asked later, over the page',
      'ai',
      'ai',
      [['lose the report'], ['open', 'a1'], ['find the report'], ['look', 'ai?'], ['yes', 'a1']],
    ],
    [
      'a stored page is of the version that it was stored for',
      'ai',
      'ai net',
      [...AGREED, ['go to b', 'b1'], ['close'], ['change'], ['open', 'a1*'], ['go to b', 'b1*']],
    ],
  ])('%s', async (_title, needs, newNeeds, steps) => {
    const { service, client } = openService(knowsVersions)
    const phone = openPhone(client)
    service.needs = needs
    for (const [deed, expected, withoutVersions = expected] of steps) {
      const sees = knowsVersions ? expected : withoutVersions
      if (deed === 'change') Object.assign(service, { version: 2, needs: newNeeds })
      else if (isCircumstance(deed)) Object.assign(service, CIRCUMSTANCES[deed])
      else phone[deed]()
      // The async form also lets promises settle between timers, which a chain of requests needs
      // to get from one answer to the next.
      await vi.advanceTimersByTimeAsync(1000)
      if (sees) expect(phone.sees(), `after "${deed}"`).toBe(sees)
    }
    // Whatever the service notes down, the user has read.
    expect(phone.agreed).toEqual(expect.arrayContaining(service.agreed))
  })
})
