import { history, standardKeymap } from '@codemirror/commands'
import { markdown } from '@codemirror/lang-markdown'
import { defaultHighlightStyle, syntaxHighlighting } from '@codemirror/language'
import { EditorView, keymap } from '@codemirror/view'
import { GFM } from '@lezer/markdown'
import { createRoot } from 'react-dom/client'
import { ClientProvider } from '@/client/ClientProvider'
import type { MobileClient } from '@/client/mobile-client'
import { VaultEditor } from '@/notes/editor/VaultEditor'
import { LinkedFiles } from '@/vault/files/linked-files'

const PARAGRAPH = `Some words of a note with a [[Note 12#Goals|link]], an *emphasis* and a formula $a^2 + b^2$.
They go on in the next line, for as long as there is something to tell about the day.

- a list of **things**
- one below the other

`

const SECTION = `## A heading

${PARAGRAPH.repeat(50)}> [!tip] A callout
> with a line of text

| Name | Number |
| --- | --- |
| one | 1 |

`

/** A note of a megabyte, 24,000 lines. */
const TEXT = SECTION.repeat(Math.ceil(1e6 / SECTION.length))

/** Fills the page with an editor of that text: ours, or one that does no more than any must. */
export function showEditor(kind: 'ours' | 'plain'): void {
  const place = document.createElement('div')
  place.style.cssText = 'position: fixed; inset: 0; z-index: 10000'
  document.body.replaceChildren(place)
  if (kind === 'plain') {
    new EditorView({
      parent: place,
      doc: TEXT,
      extensions: [
        history(),
        keymap.of(standardKeymap),
        markdown({ extensions: GFM }),
        syntaxHighlighting(defaultHighlightStyle),
        EditorView.lineWrapping,
        EditorView.theme({ '&': { height: '100%' } }),
      ],
    })
    return
  }
  const paths = Array.from({ length: 10_000 }, (_, n) => `Folder ${n % 100}/Note ${n}.md`)
  const files = new LinkedFiles(paths)
  const reader = { notePath: 'Long.md', listedFolder: '' }
  const nothing = () => undefined
  createRoot(place).render(
    <ClientProvider client={{} as MobileClient}>
      <VaultEditor
        content={TEXT}
        mode="live"
        vaultFiles={paths}
        linkedNotes={(target) => files.linked(target, reader)}
        onChange={nothing}
        onWikilinkClick={nothing}
      />
    </ClientProvider>,
  )
}
