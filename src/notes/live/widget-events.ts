import type { EditorView } from '@codemirror/view'
import { wikilinkClickFacet } from './live-state'

/** Tells the page of a request for a context menu on something that the editor has drawn. */
export const announceContextMenu = (
  name: 'vault-wikilink-contextmenu' | 'vault-image-contextmenu',
  { clientX, clientY }: MouseEvent,
  detail: object,
) => document.dispatchEvent(new CustomEvent(name, { detail: { ...detail, clientX, clientY } }))

const PRIMARY = 0
const MIDDLE = 1

/** The element opens a note: in place of this one, or beside it with the middle button or a key. */
export function opensWikilink(element: HTMLElement, view: EditorView, target: string): void {
  const open = (mode: 'replace' | 'new') => view.state.facet(wikilinkClickFacet)?.(target, { mode })
  // The press must not move the cursor there, or the source would take the link's place.
  element.addEventListener('mousedown', (event) => {
    if (event.button === PRIMARY) event.preventDefault()
  })
  element.addEventListener('click', (event) => {
    event.preventDefault()
    open(event.metaKey || event.ctrlKey ? 'new' : 'replace')
  })
  element.addEventListener('auxclick', (event) => {
    if (event.button !== MIDDLE) return
    event.preventDefault()
    open('new')
  })
  element.addEventListener('contextmenu', (event) =>
    announceContextMenu('vault-wikilink-contextmenu', event, { target }),
  )
}
