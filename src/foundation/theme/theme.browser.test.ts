import { afterEach, expect, test, vi } from 'vitest'
import '../styles/index.css'
import { COLOR_PALETTES } from './palette'
import { applyTheme, onResolvedThemeChange, themeForPreference } from './theme'

afterEach(() => {
  document.documentElement.removeAttribute('data-theme')
  document.head.querySelector('meta[name="theme-color"]')?.remove()
})

test('auto follows the system, and without its answer the clock', () => {
  const at = (hour: number, minute = 0) => new Date(2026, 4, 20, hour, minute)
  expect(themeForPreference('auto', false, at(0))).toBe('light')
  expect(themeForPreference('auto', true, at(12))).toBe('dark')
  expect(themeForPreference('dark', false, at(12))).toBe('dark')
  const byClock = [at(6, 59), at(7), at(18, 59), at(19)].map((now) =>
    themeForPreference('auto', undefined, now),
  )
  expect(byClock).toEqual(['dark', 'light', 'light', 'dark'])
})

test('a theme reaches the styles, the status bar and those who draw for themselves', () => {
  const meta = document.createElement('meta')
  meta.name = 'theme-color'
  document.head.append(meta)
  const listener = vi.fn()
  const stopListening = onResolvedThemeChange(listener)

  applyTheme({ preference: 'auto', resolved: 'dark', palette: 'violet' })
  expect(listener).not.toHaveBeenCalled()
  applyTheme({ preference: 'light', resolved: 'light', palette: 'mint' })
  applyTheme({ preference: 'light', resolved: 'light', palette: 'sky' })
  applyTheme({ preference: 'light', resolved: 'light', palette: 'mint' })
  expect(listener.mock.calls).toEqual([['light']])
  expect(meta.content).toBe('#f2f7f4')
  expect(getComputedStyle(document.body).backgroundColor).toBe('rgb(242, 247, 244)')
  stopListening()
})

/** Contrast as the readability guidelines count it, of a text on colours that lie upon each other. */
function contrast(text: string, ...grounds: string[]): number {
  const brightness = (colors: string[]) => {
    const canvas = document.createElement('canvas').getContext('2d')!
    for (const color of colors) {
      canvas.fillStyle = color
      canvas.fillRect(0, 0, 1, 1)
    }
    const [red, green, blue] = [...canvas.getImageData(0, 0, 1, 1).data].map((byte) => {
      const share = byte / 255
      return share <= 0.04045 ? share / 12.92 : ((share + 0.055) / 1.055) ** 2.4
    })
    return 0.2126 * red! + 0.7152 * green! + 0.0722 * blue! + 0.05
  }
  const [dark, light] = [brightness([text]), brightness(grounds)].sort((a, b) => a - b)
  return light! / dark!
}

const themes = (['light', 'dark'] as const).flatMap((resolved) =>
  COLOR_PALETTES.map((palette) => ({ resolved, palette })),
)

const TEXTS = ['', '-secondary', '-accent', '-danger', '-success', '-warning']
const SURFACES = ['--m-bg', '--m-surface', '--m-surface-layer']

test.each(themes)('texts can be read: $resolved $palette', ({ resolved, palette }) => {
  applyTheme({ preference: resolved, resolved, palette })
  const probe = document.createElement('i')
  document.body.append(probe)
  const color = (name: string) => {
    probe.style.color = `var(${name})`
    return getComputedStyle(probe).color
  }
  const grounds = SURFACES.flatMap((surface) => [
    [surface],
    [surface, '--m-track'],
    [surface, '--m-chosen'],
  ])
  const pairs = [
    ...TEXTS.flatMap((text) => grounds.map((ground) => [`--m-text${text}`, ...ground])),
    ['--m-accent-text', '--m-primary'],
    ['--m-accent-text', '--m-danger-fill'],
  ]
  const unreadable = pairs.filter((names) => {
    const [text, ...ground] = names.map(color)
    return contrast(text!, ...ground) < 4.5
  })
  expect(unreadable).toEqual([])
  probe.remove()
})
