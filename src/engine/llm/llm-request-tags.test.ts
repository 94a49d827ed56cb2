import { expect, test } from 'vitest'
import { buildLlmRequestMetadata, mergeRequestMetadata, withSceneHeaders } from './llm-request-tags'

test('a request names the chat that it serves, beside what it carries already', () => {
  const metadata = buildLlmRequestMetadata({
    llmSessionId: 'l1',
    llmSessionTitle: 'New chat',
    messageId: '',
    client: 'ios',
  })
  expect(metadata).toEqual({ orbel_llm_session_id: 'l1', orbel_client: 'ios' })
  const body = { model: 'auto', metadata: { own: 1, orbel_client: 'web' } }
  expect(mergeRequestMetadata(body, metadata)).toEqual({
    model: 'auto',
    metadata: { own: 1, orbel_llm_session_id: 'l1', orbel_client: 'ios' },
  })
  expect(mergeRequestMetadata({ model: 'auto' }, buildLlmRequestMetadata({}))).toEqual({
    model: 'auto',
  })
})

test('a purpose is only told with its scene', () => {
  expect(withSceneHeaders({ a: 'b' }, 'chat', 'main')).toEqual({
    a: 'b',
    'X-Orbel-Scene': 'chat',
    'X-Orbel-Purpose': 'main',
  })
  expect(withSceneHeaders({ a: 'b' }, undefined, 'main')).toEqual({ a: 'b' })
})
