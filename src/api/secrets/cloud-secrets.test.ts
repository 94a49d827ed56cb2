import { afterEach, expect, test, vi } from 'vitest'
import { answerFetch, TEST_AUTH } from '../http/fetch.stub'
import { getPasteWarningState, postPasteDecision, runSecretsOperation } from './cloud-secrets'
import { postSecretImport, submitSecretRequest } from './secret-answers'

afterEach(() => vi.unstubAllGlobals())

test('sends nothing without an account', async () => {
  const sent = answerFetch()
  const failure = { ok: false, status: 401, code: 'NOT_SIGNED_IN', error: 'Not signed in' }
  expect(await runSecretsOperation(null, { op: 'overview' })).toEqual(failure)
  expect(sent).toEqual([])
})

test.each([
  [{}, true, { count: 0, muted: false, muteOfferAfter: 3 }],
  [
    { vaultAvailable: false, pasteWarning: { count: 2, muted: 1, muteOfferAfter: 5 } },
    false,
    { count: 2, muted: false, muteOfferAfter: 5 },
  ],
])('reads the overview %j', async (answer, vaultAvailable, pasteWarning) => {
  answerFetch([200, answer])
  expect(await runSecretsOperation(TEST_AUTH, { op: 'overview' })).toEqual({
    ok: true,
    overview: { vaultAvailable, pasteWarning, secrets: [], leaks: [], importAutoApprove: false },
  })
})

test('secrets are there also where the service numbers them', async () => {
  answerFetch([200, { secrets: [{ id: 7, name: 'KEY' }], leaks: [{ id: 8 }] }])
  expect(await runSecretsOperation(TEST_AUTH, { op: 'overview' })).toMatchObject({
    overview: { secrets: [{ id: '7', name: 'KEY' }], leaks: [{ id: '8' }] },
  })
})

test('a value travels in the body alone', async () => {
  const sent = answerFetch([200, { secret: { id: 's1' } }], [200, { name: 'KEY' }])
  const input = { name: 'KEY', value: 'hidden' }
  await runSecretsOperation(TEST_AUTH, { op: 'create', input })
  await submitSecretRequest(TEST_AUTH, 'r/1', 'hidden')
  expect(sent.map(({ method, path, body }) => [method, path, body])).toEqual([
    ['POST', '/api/client/secrets', input],
    ['POST', '/api/client/secrets/requests/r%2F1', { value: 'hidden' }],
  ])
})

test.each([
  [[200, {}], { status: 200, error: 'Failed to save secret (200)' }],
  [[409, { error: 'Taken', code: 'SECRET_NAME_TAKEN' }], { code: 'SECRET_NAME_TAKEN' }],
  [[503], { status: 503, error: 'HTTP 503' }],
  [new TypeError('Failed to fetch'), { status: 0, error: 'TypeError: Failed to fetch' }],
] as const)('tells why a secret was not saved: %j', async (answer, failure) => {
  answerFetch(answer instanceof Error ? answer : [...answer])
  const operation = { op: 'update', id: 's1', input: { name: 'KEY' } } as const
  expect(await runSecretsOperation(TEST_AUTH, operation)).toMatchObject({ ok: false, ...failure })
})

test('a deletion needs no answer, but the page of a proxy is none', async () => {
  answerFetch([204], [200, '<html>'])
  expect(await runSecretsOperation(TEST_AUTH, { op: 'delete', id: 's1' })).toEqual({ ok: true })
  expect(await runSecretsOperation(TEST_AUTH, { op: 'delete', id: 's1' })).toMatchObject({
    ok: false,
    status: 0,
  })
})

test('an import keeps the trust it was given unless the server says otherwise', async () => {
  answerFetch([200, { name: 'KEY', deletedSource: true }], [200, { trust: 'for a while' }])
  expect(await postSecretImport(TEST_AUTH, 'i1', 'session')).toEqual({
    ok: true,
    name: 'KEY',
    maskedMessages: 0,
    turnStarted: false,
    deletedSource: true,
    trust: 'session',
  })
  expect(await postSecretImport(TEST_AUTH, 'i1', 'always')).toMatchObject({ trust: 'once' })
})

test('the state of the paste warnings is simply unknown after a failure', async () => {
  const sent = answerFetch([500], [200, { count: 1 }])
  expect(await getPasteWarningState(TEST_AUTH)).toBeNull()
  const state = await postPasteDecision(TEST_AUTH, { decision: 'cancel', mute: false })
  expect(state).toEqual({ count: 1, muted: false, muteOfferAfter: 3 })
  expect(sent[1]!.body).toEqual({ decision: 'cancel' })
})
