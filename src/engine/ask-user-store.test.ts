import { expect, test, vi } from 'vitest'
import { AskUserStore } from './ask-user-store'

const questions = [
  { id: 'q1', prompt: 'Why?', options: [], allowMultiple: false, allowOther: true },
]
const cloudRequest = (id: string, sessionId = 'a') => ({ id, sessionId, questions, createdAt: '' })

test('a local turn gets its answer, and a cloud request is known by its turn', async () => {
  const store = new AskUserStore()
  const heard = vi.fn()
  store.onRequest(heard)
  store.adoptCloudRequest(cloudRequest('cloud'), 'turn')
  const { request, promise } = store.requestAnswers('a', questions)
  expect(heard.mock.calls.flat()).toEqual([cloudRequest('cloud'), request])
  expect(store.getSummary().pendingRequests).toEqual([request, cloudRequest('cloud')])
  expect(store.getCloudTurnId('cloud')).toBe('turn')
  expect(store.getCloudTurnId(request.id)).toBeUndefined()

  const response = { requestId: request.id, cancelled: false, answers: [] }
  store.respond({ ...response, requestId: 'cloud' })
  store.respond(response)
  expect(await promise).toEqual(response)
  expect(store.getSummary().pendingRequests).toEqual([cloudRequest('cloud')])
})

test('stopping a chat cancels its questions only', async () => {
  const store = new AskUserStore()
  const cleared = vi.fn()
  store.onCleared(cleared)
  const own = store.requestAnswers('a', questions)
  const other = store.requestAnswers('b', questions)
  store.adoptCloudRequest(cloudRequest('own'), 'turn')
  store.adoptCloudRequest(cloudRequest('other', 'b'), 'turn')
  store.cancelSession('a')
  const cancelled = { requestId: own.request.id, cancelled: true, answers: [] }
  expect(await own.promise).toEqual(cancelled)
  expect(cleared.mock.calls).toEqual([['own']])
  expect(store.getSummary().pendingRequests).toEqual([other.request, cloudRequest('other', 'b')])
})

test('cloud requests are adopted once, and not without a turn or questions', () => {
  const store = new AskUserStore()
  const cleared = vi.fn()
  store.onCleared(cleared)
  store.adoptCloudRequest(cloudRequest('r'), ' ')
  store.adoptCloudRequest({ ...cloudRequest('r'), questions: [] }, 'turn')
  store.clearCloudRequest('r')
  expect(store.getSummary().pendingRequests).toEqual([])
  expect(cleared).not.toHaveBeenCalled()
  store.adoptCloudRequest(cloudRequest('r'), 'turn')
  store.adoptCloudRequest(cloudRequest('r'), 'turn')
  expect(store.getSummary().pendingRequests).toHaveLength(1)
})
