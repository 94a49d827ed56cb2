import type { Text } from '@codemirror/state'
import { afterEach, expect, test, vi } from 'vitest'
import { cdp } from 'vitest/browser'
import { createEditor } from './editor-setup'

// The editor looks at it once, when it is loaded.
vi.hoisted(() => {
  const userAgent = 'Mozilla/5.0 (Linux; Android 14) Chrome/140.0.0.0 Mobile'
  Object.defineProperty(navigator, 'userAgent', { value: userAgent })
})

let end = () => {}
afterEach(() => end())

test.each([
  ['a list', '- 一\n'],
  ['a table', '| a |\n| --- |\n| 1 |\n'],
])('a word that is composed below %s on Android is a paragraph', async (_, note) => {
  const onChange = vi.fn<(text: Text) => void>()
  const host = { vaultFiles: [], linkedNotes: () => [], onWikilinkClick() {}, onChange }
  const current = { ...host, readNote: async () => '' }
  const editor = createEditor(document.body, note, 'live', { current })
  end = editor.end
  const { view } = editor
  expect(view.contentDOM).toHaveProperty('editContext', expect.anything())
  view.focus()
  view.dispatch({ selection: { anchor: note.length } })
  for (const text of ['s', 'sa']) {
    const selection = { selectionStart: text.length, selectionEnd: text.length }
    await cdp().send('Input.imeSetComposition', { text, ...selection })
  }
  await cdp().send('Input.insertText', { text: '散' })
  await expect.poll(() => onChange.mock.lastCall?.[0].toString()).toBe(`${note}\n散`)
})
