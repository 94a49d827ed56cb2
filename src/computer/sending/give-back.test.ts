import { expect, test } from 'vitest'
import { expectSessionView } from '../link/harness-answers'
import { type ComputerCore, createComputerStore } from '../screen/computer-core'
import { createComputerComposer } from './composer-state'
import { rescueWords } from './give-back'

test.each([
  ['that has arrived stands in the chat only', 'Three', ''],
  // They may have said the same before: rather twice than not at all.
  ['that has not arrived goes on in the composer', 'Two', 'Two'],
])('when its message is gone, an edit %s', (_what, text, inComposer) => {
  const core = { store: createComputerStore(), composer: createComputerComposer() }
  const stop = rescueWords(core as ComputerCore, () => String)
  const messages = ['Two', 'Three'].map((content) => ({ id: content, role: 'user', content }))
  core.store.set({
    edit: { messageId: 'one', text, isBack: true },
    view: expectSessionView({ session: { id: 's' }, messages }),
  })
  expect(core.store.get().edit).toBeNull()
  expect(core.composer.get().draft).toBe(inComposer)
  stop()
})
