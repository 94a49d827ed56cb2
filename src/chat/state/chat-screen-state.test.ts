import { expect, test } from 'vitest'
import { isEditingMessage } from './chat-screen-state'
import { chatOf, message, testScreen } from './test-core'

test('an edit ends with its message, or the user could write nothing more', () => {
  const { core } = testScreen([chatOf('c1', [message('u1')])])
  core.store.set({
    edit: { messageId: 'u1', text: '', images: [], modelId: 'auto', isModelPicked: false },
  })
  expect(isEditingMessage(core.store.get())).toBe(true)
  core.takeOver(chatOf('c1', [message('u2')]))
  expect(isEditingMessage(core.store.get())).toBe(false)
})
