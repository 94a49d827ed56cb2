import { expect, test } from 'vitest'
import { expectSessionView } from '../link/harness-answers'
import { type ComputerCore, createComputerStore } from '../screen/computer-core'
import { createComputerComposer } from './composer-state'
import { rescueWords } from './give-back'

test.each([
  ['that has arrived stands in the chat only', { text: 'Two', isBack: true }, ''],
  ['that came back goes on in the composer', { text: 'Two!', isBack: true }, 'Two!'],
  ['that was never sent goes on there, too', { text: 'Two' }, 'Two'],
] as const)('when its message is gone, an edit %s', (_what, written, inComposer) => {
  const core = { store: createComputerStore(), composer: createComputerComposer() }
  rescueWords(core as ComputerCore, () => String)
  const said = ['Two', 'Three'].map((content) => ({ id: content, role: 'user', content }))
  core.store.set({
    edit: { messageId: 'one', ...written },
    view: expectSessionView({ session: { id: 's' }, messages: said }),
  })
  expect(core.store.get().edit).toBeNull()
  expect(core.composer.get().draft).toBe(inComposer)
})
