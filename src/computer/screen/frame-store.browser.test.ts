/*
 * Checks in a real browser that `setForFrame` gathers many changes into one telling.
 */
import { expect, test } from 'vitest'
import { createFrameStore } from './frame-store'

test('what changes many times before a frame is told once, and before anything else is', async () => {
  const store = createFrameStore({ text: '', isOver: false })
  const told: string[] = []
  store.subscribe(() => told.push(store.get().text))
  const write = (letters: string) => {
    for (const letter of letters) store.setForFrame(({ text }) => ({ text: text + letter }))
  }
  write('abc')
  expect([store.get().text, ...told]).toEqual(['abc'])
  await expect.poll(() => told).toEqual(['abc'])
  write('def')
  store.set({ isOver: true })
  expect(told).toEqual(['abc', 'abcdef'])
  // The `set` above cancelled the frame that was asked for, so waiting for one more must bring no
  // third telling.
  await new Promise(requestAnimationFrame)
  expect(told).toHaveLength(2)
})
