import { afterEach, expect, test, vi } from 'vitest'
import { renderHook } from 'vitest-browser-react'
import { replacePlatform } from '@/platform/platform-name'
import { useKeyboardInset } from './use-keyboard-inset'

const FULL = window.innerHeight
const area = window.visualViewport as VisualViewport

/** Android makes the window itself lower; an iPhone only what can be seen of it. */
const KEYBOARDS = {
  android: { place: window, name: 'innerHeight', covered: 0 },
  ios: { place: area, name: 'height', covered: 300 },
} as const

afterEach(() => {
  vi.restoreAllMocks()
  replacePlatform('web')
  Reflect.deleteProperty(area, 'height')
  Object.defineProperty(window, 'innerHeight', { value: FULL, configurable: true })
  document.querySelector('textarea')?.remove()
})

test.each(['android', 'ios'] as const)(
  'the keyboard of %s is open until it is closed',
  async (platform) => {
    replacePlatform(platform)
    // No mouse.
    vi.spyOn(window, 'matchMedia').mockReturnValue({ matches: false } as MediaQueryList)
    const { place, name, covered } = KEYBOARDS[platform]
    const { result } = await renderHook(() => useKeyboardInset())
    const field = document.body.appendChild(document.createElement('textarea'))
    const showKeyboard = (height: number) => {
      Object.defineProperty(place, name, { value: FULL - height, configurable: true })
      area.dispatchEvent(new Event('resize'))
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
