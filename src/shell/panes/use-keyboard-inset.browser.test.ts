import { afterEach, expect, test, vi } from 'vitest'
import { renderHook } from 'vitest-browser-react'
import { notifyKeyboardFocus } from '@/foundation/layout/keyboard-focus'
import { replacePlatform } from '@/platform/platform-name'
import { useKeyboardInset } from './use-keyboard-inset'

const FULL = window.innerHeight
const area = window.visualViewport as VisualViewport

/**
 * Android makes the window itself lower; an iPhone only what can be seen of it. Some of those count the keyboard
 * out of the window's height as well, and don't tell the page.
 */
const KEYBOARDS = {
  android: { platform: 'android', lower: [[window, 'innerHeight']], covered: 0 },
  'an iPhone': { platform: 'ios', lower: [[area, 'height']], covered: 300 },
  'a silent iPhone': {
    platform: 'ios',
    lower: [
      [area, 'height'],
      [window, 'innerHeight'],
    ],
    covered: 300,
  },
} as const

const WIDTH = window.innerWidth

afterEach(() => {
  vi.restoreAllMocks()
  Object.defineProperty(window, 'innerWidth', { value: WIDTH, configurable: true })
  replacePlatform('web')
  Reflect.deleteProperty(area, 'height')
  Object.defineProperty(window, 'innerHeight', { value: FULL, configurable: true })
  document.querySelector('textarea')?.remove()
})

test.each(['android', 'an iPhone', 'a silent iPhone'] as const)(
  'the keyboard of %s is open until it is closed',
  async (phone) => {
    const { platform, lower, covered } = KEYBOARDS[phone]
    replacePlatform(platform)
    // No mouse.
    vi.spyOn(window, 'matchMedia').mockReturnValue({ matches: false } as MediaQueryList)
    const { result } = await renderHook(() => useKeyboardInset())
    const field = document.body.appendChild(document.createElement('textarea'))
    const showKeyboard = (height: number) => {
      for (const [place, name] of lower) {
        Object.defineProperty(place, name, { value: FULL - height, configurable: true })
      }
      if (phone !== 'a silent iPhone') area.dispatchEvent(new Event('resize'))
    }
    field.focus()
    await expect.poll(() => result.current.open).toBe(true)
    showKeyboard(300)
    await expect.poll(() => result.current).toEqual({ open: true, inset: 300, covered })
    // Its row of suggestions comes and goes as the user types.
    showKeyboard(340)
    showKeyboard(300)
    await expect.poll(() => result.current.inset).toBe(300)
    expect(document.activeElement).toBe(field)

    showKeyboard(0)
    // Android's own way to close it leaves the field focused, so the app lets go of that.
    const isFocused = platform === 'ios'
    await expect.poll(() => result.current).toEqual({ open: isFocused, inset: 0, covered: 0 })
    expect(document.activeElement === field).toBe(isFocused)
  },
)

test('a field that goes with its screen leaves no keyboard behind', async () => {
  vi.spyOn(window, 'matchMedia').mockReturnValue({ matches: false } as MediaQueryList)
  const { result } = await renderHook(() => useKeyboardInset())
  const field = document.body.appendChild(document.createElement('textarea'))
  field.focus()
  notifyKeyboardFocus(true)
  await expect.poll(() => result.current.open).toBe(true)
  // React tells a field nothing any more that it takes away, and an iPhone tells nobody.
  const keep = (event: Event) => event.stopImmediatePropagation()
  window.addEventListener('focusout', keep, { capture: true, once: true })
  field.remove()
  await expect.poll(() => result.current.open).toBe(false)
})

test.each([
  ['an iPhone that is turned closes its keyboard', false],
  ['whoever makes a window wider at a desk types on', true],
])('%s', async (_, hasMouse) => {
  vi.spyOn(window, 'matchMedia').mockReturnValue({ matches: hasMouse } as MediaQueryList)
  await renderHook(() => useKeyboardInset())
  const field = document.body.appendChild(document.createElement('textarea'))
  field.focus()
  Object.defineProperty(window, 'innerWidth', { value: WIDTH + 100, configurable: true })
  window.dispatchEvent(new Event('resize'))
  expect(document.activeElement === field).toBe(hasMouse)
})

test("a desk's window that is made lower shows no keyboard", async () => {
  vi.spyOn(window, 'matchMedia').mockReturnValue({ matches: true } as MediaQueryList)
  const { result, act } = await renderHook(() => useKeyboardInset())
  document.body.appendChild(document.createElement('textarea')).focus()
  Object.defineProperty(window, 'innerHeight', { value: FULL - 300, configurable: true })
  await act(() => void window.dispatchEvent(new Event('resize')))
  expect(result.current.open).toBe(false)
})
