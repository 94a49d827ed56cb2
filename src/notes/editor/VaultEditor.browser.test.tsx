import { expect, test, vi } from 'vitest'
import { userEvent } from 'vitest/browser'
import { render } from 'vitest-browser-react'
import { ClientProvider } from '@/client/ClientProvider'
import type { MobileClient } from '@/client/mobile-client'
import { VaultEditor, type VaultEditorHandle } from './VaultEditor'

const NOTES = ['Plan.md', 'a/Daily.md', 'b/Daily.md', 'Inbox/tasks.md']

async function openEditor(content: string, mode: 'live' | 'source' = 'source') {
  const onChange = vi.fn<(text: string) => void>()
  let editor!: VaultEditorHandle
  const props = {
    ref: (handle: VaultEditorHandle | null) => {
      if (handle) editor = handle
    },
    vaultFiles: NOTES,
    linkedNotes: () => [],
    onChange,
    onWikilinkClick: () => {},
  }
  const screen = await render(
    <ClientProvider client={{} as MobileClient}>
      <div style={{ height: 400 }}>
        <VaultEditor {...props} content={content} mode={mode} />
      </div>
    </ClientProvider>,
  )
  const text = screen.getByRole('textbox')
  return { ...screen, text, onChange, editor, typed: () => onChange.mock.lastCall?.[0] }
}

test.each([
  ['[[Pl', 'Plan', '[[Plan]]'],
  ['[[task', 'tasks Inbox/tasks', '[[Inbox/tasks]]'],
  ['[[dai', 'Daily b/Daily', '[[b/Daily|Daily]]'],
  ['[[#Go', '#Goals H1', '[[#Goals]]'],
])('%j is completed with the brackets that are there already', async (keys, option, link) => {
  const { text, typed, editor, getByRole } = await openEditor('# Goals\n\n')
  await text.click()
  await userEvent.keyboard(`{Control>}{End}{/Control}${keys.replaceAll('[', '[[')}`)
  await getByRole('option', { name: option }).click()
  expect(typed()).toBe(`# Goals\n\n${link}`)
  expect(editor.scrollToHeading('goals')).toBe(true)
})

test('a text from elsewhere keeps the place, is not told as typed, and undo leaves it', async () => {
  const lines = Array.from({ length: 300 }, (_, n) => `line ${n}`).join('\n')
  const { text, onChange, typed, editor, container } = await openEditor(lines)
  await text.click()
  await userEvent.keyboard('{Control>}{End}{/Control}x')
  const scroller = container.querySelector('.cm-scroller') as HTMLElement
  const topLine = () => {
    const { left, top } = scroller.getBoundingClientRect()
    return document.elementFromPoint(left + 30, top + 12)?.textContent
  }
  scroller.scrollTop = 4000
  await expect.poll(topLine).toMatch(/^line/)
  const seen = topLine()

  onChange.mockClear()
  expect(editor.replaceDocument(`new\nnew\r\n${lines}x\nnew`)).toBe(true)
  await expect.poll(topLine).toBe(seen)
  expect(onChange).not.toHaveBeenCalled()

  await userEvent.keyboard('{Control>}z{/Control}')
  expect(typed()).toBe(`new\nnew\n${lines}\nnew`)
})
