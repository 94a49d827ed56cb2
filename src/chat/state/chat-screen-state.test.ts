import { expect, test } from 'vitest'
import { isEditingMessage, openTurn } from './chat-screen-state'
import { chatOf, message, testScreen } from './test-core'

test('an edit ends with its message, or the user could write nothing more', () => {
  const { core } = testScreen([chatOf('c1', [message('u1')])])
  core.store.set({
    edit: { sessionId: 'c1', messageId: 'u1', text: '', images: [], modelId: 'auto' },
  })
  expect(isEditingMessage(core.store.get())).toBe(true)
  core.takeOver(chatOf('c1', [message('u2')]))
  expect(isEditingMessage(core.store.get())).toBe(false)
})

test('a reply ends on the screen as its message is stopped, though the chat is busy until the server answers', () => {
  const { core, client, turns } = testScreen([chatOf('c1', [])])
  const submission = new AbortController()
  turns.submissions.set('c1', submission)
  turns.enterCloud('c1')
  expect(openTurn(core.store.get())).toBeDefined()
  turns.stopSubmission('c1')
  expect(submission.signal.aborted).toBe(true)
  expect(openTurn(core.store.get())).toBeUndefined()
  expect(client.isSessionTurnActive('c1')).toBe(true)
})
