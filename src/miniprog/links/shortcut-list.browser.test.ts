/*
 * Works on the browser's real `localStorage`, emptied before each test, and checks both how a
 * damaged list is read and how toggling changes it.
 */
import { beforeEach, expect, test, vi } from 'vitest'
import {
  onMiniprogShortcutsChanged,
  readMiniprogShortcuts,
  toggleMiniprogShortcut,
} from './shortcut-list'

const key = 'orbel.mobile.miniprog.shortcuts.v1:ann'
const shortcut = (pkg: string) => ({ pkg, name: pkg.toUpperCase() })

beforeEach(() => localStorage.clear())

test('a stored list is read as far as it makes sense', () => {
  // The first entry is trimmed and takes its package as name; 7 and the empty package are dropped,
  // and the second 'a1' loses to the first. With B1, C1 and D1 the four places are full, so E1 is
  // left out.
  const stored = [{ pkg: ' a1 ', name: ' ' }, 7, { pkg: '' }, { pkg: 'a1', name: 'again' }]
  localStorage.setItem(key, JSON.stringify([...stored, ...['b1', 'c1', 'd1', 'e1'].map(shortcut)]))
  expect(readMiniprogShortcuts('ann').map(({ name }) => name)).toEqual(['a1', 'B1', 'C1', 'D1'])
  localStorage.setItem(key, '{broken')
  expect(readMiniprogShortcuts('ann')).toEqual([])
  expect(readMiniprogShortcuts(null)).toEqual([])
})

test('four shortcuts fit, a fifth is refused, a second tap removes one', () => {
  const changed = vi.fn()
  const stop = onMiniprogShortcutsChanged(changed)
  for (const pkg of ['a1', 'b1', 'c1', 'd1']) toggleMiniprogShortcut('ann', shortcut(pkg))
  expect(toggleMiniprogShortcut('ann', shortcut('e1'))).toMatchObject({ limitReached: true })
  // Four additions, four notices: the refused fifth wrote nothing and told nobody.
  expect(changed).toHaveBeenCalledTimes(4)
  toggleMiniprogShortcut('ann', shortcut('b1'))
  expect(readMiniprogShortcuts('ann').map(({ pkg }) => pkg)).toEqual(['a1', 'c1', 'd1'])
  stop()
})
