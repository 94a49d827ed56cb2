import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { awaitLongPress } from './long-press'

const onLongPress = vi.fn()
const tapped = vi.fn()
const askedForMenu = vi.fn()
let button: HTMLButtonElement

beforeEach(() => {
  button = document.body.appendChild(document.createElement('button'))
  button.onpointerdown = (event) =>
    awaitLongPress(event, { afterMs: 200, tolerancePx: 10, onLongPress })
  button.onclick = tapped
  button.oncontextmenu = askedForMenu
})
afterEach(() => {
  button.remove()
  vi.clearAllMocks()
})

const touch = (type: string, pointerId = 1) =>
  button.dispatchEvent(
    new PointerEvent(type, { bubbles: true, cancelable: true, pointerType: 'touch', pointerId }),
  )

const pass = (ms: number) => new Promise((resolve) => setTimeout(resolve, ms))

test('a tap of which a busy phone hears late is no long press, nor is a second finger', async () => {
  touch('pointerdown')
  const start = performance.now()
  while (performance.now() - start < 300);
  await pass(0)
  touch('pointerup')
  button.click()
  expect(tapped).toHaveBeenCalledOnce()

  touch('pointerdown')
  button.onpointerdown = null
  touch('pointerdown', 2)
  await pass(300)
  expect(onLongPress).not.toHaveBeenCalled()
})

test('a phone that asks for a context menu has seen the long press, which is one all the same', async () => {
  touch('pointerdown')
  expect(touch('contextmenu')).toBe(false)
  await pass(300)
  touch('contextmenu')
  touch('pointerup')
  button.click()
  expect(onLongPress).toHaveBeenCalledOnce()
  expect([askedForMenu, tapped].flatMap(({ mock }) => mock.calls)).toEqual([])

  touch('pointerdown')
  touch('pointerup')
  button.click()
  expect(tapped).toHaveBeenCalledOnce()
})
