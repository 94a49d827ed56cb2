/*
 * Puts three turns back into one composer, then lets go of them one by one, looking at the draft
 * and the images after each step.
 */
import { expect, it } from 'vitest'
import { createComputerComposer, forgetReturned, putBack } from './composer-state'
import type { OutgoingTurn } from './outbox'

it('lets go of a message that had arrived after all, and of nothing written around it', () => {
  const composer = createComputerComposer()
  const takeBack = (intentId: string, content: string) => {
    const pickedImages = [{ localId: intentId }]
    putBack(composer, { intentId, content, pickedImages } as OutgoingTurn)
  }
  const left = () => {
    const { draft, images } = composer.get()
    return [draft, ...images.map(({ localId }) => localId)]
  }
  composer.set({ draft: 'Typed\n\nsince' })
  for (const text of ['First', 'Second', '']) takeBack(text, text)
  // Each turn goes in front of the last, so the order is reversed; the empty one adds no line,
  // only its image.
  expect(left()).toEqual(['Second\nFirst\nTyped\n\nsince', '', 'Second', 'First'])
  forgetReturned(composer, 'First')
  expect(left()).toEqual(['Second\nTyped\n\nsince', '', 'Second'])
  forgetReturned(composer, '')
  expect(left()).toEqual(['Second\nTyped\n\nsince', 'Second'])
  // The edited line no longer matches the turn's content, so the text stays and only the image
  // goes.
  composer.set(({ draft }) => ({ draft: draft.replace('Second', 'Better') }))
  forgetReturned(composer, 'Second')
  expect(left()).toEqual(['Better\nTyped\n\nsince'])
})
