/*
 * Shows a palette in document.body that filters notes as the user types and opens or creates the
 * one chosen. The query goes through findNotes, and the hits plus an optional create row share one
 * range of indexes. Arrow keys and pointer move the selected index within it; Enter and clicks
 * both end in choose, which calls the matching callback and then onClose. The palette is mounted
 * only while open, so each opening starts with an empty query and the first row selected.
 */
import { type KeyboardEvent, useEffect, useMemo, useRef, useState } from 'react'
import { createPortal } from 'react-dom'
import { useClosingAnimation } from '@/foundation/dialogs/closing-animation'
import { useModalLayer } from '@/foundation/dialogs/modal-layer'
import { belongsToInputMethod } from '@/foundation/layout/input-method'
import { useVisibleArea } from '@/foundation/layout/visible-area'
import { findNotes, type SwitcherNote } from './quick-switcher-list'
import './quick-switcher.css'

interface QuickSwitcherProps {
  isOpen: boolean
  notes: readonly SwitcherNote[]
  onClose: () => void
  /**
   * The mode is "new" when Meta or Ctrl was held during the choice, otherwise "replace".
   */
  onOpen: (path: string, options: { mode: 'replace' | 'new' }) => void
  /** Offers to make a note that has no name like it yet. */
  onCreate?: (name: string) => void
  placeholder?: string
  emptyLabel?: string
  createLabel?: (name: string) => string
}

/** Finds a note by a few letters of its name. */
export const QuickSwitcher = ({ isOpen, ...palette }: QuickSwitcherProps) =>
  isOpen ? <Palette {...palette} /> : null

function Palette({
  notes,
  onClose,
  onOpen,
  onCreate,
  placeholder = 'Open note…',
  emptyLabel = 'No matching notes.',
  createLabel = (name) => `Create “${name}.md”`,
}: Omit<QuickSwitcherProps, 'isOpen'>) {
  const backdrop = useRef<HTMLDivElement>(null)
  const list = useRef<HTMLDivElement>(null)
  useModalLayer(backdrop, 'dialog', onClose)
  useVisibleArea(backdrop)
  useClosingAnimation(backdrop)

  const [query, setQuery] = useState('')
  const [selected, setSelected] = useState(0)
  const found = useMemo(() => findNotes(query, notes), [query, notes])
  // A typed ending is cut off in any letter case, so " Plan.MD " becomes "Plan". A query of just
  // ".md" leaves an empty name, which offers no create row.
  const name = query.trim().replace(/\.md$/i, '')
  // Compared without regard to case, and only with the current hits: a hit whose basename is
  // "Plan" suppresses the create row for "plan".
  const isNew = !found.some(({ basename }) => basename.toLowerCase() === name.toLowerCase())
  const creates = onCreate !== undefined && name !== '' && isNew
  // The create row takes the index after the last hit. With three hits and a create row the count
  // is 4, and index 3 creates.
  const count = found.length + (creates ? 1 : 0)

  // biome-ignore lint/correctness/useExhaustiveDependencies: follows what the arrow keys select
  useEffect(() => {
    // With "nearest" the list scrolls only if the selected row is not fully in view, so pointing
    // at a visible row does not move it.
    list.current?.querySelector('.selected')?.scrollIntoView({ block: 'nearest' })
  }, [selected])

  function choose(index: number, isBeside: boolean): void {
    // Undefined when the index is past the hits, which means the create row if there is one. With
    // no rows at all, Enter returns early and the palette stays open.
    const note = found[index]
    if (note) onOpen(note.path, { mode: isBeside ? 'new' : 'replace' })
    else if (creates) onCreate(name)
    else return
    onClose()
  }

  function onKeyDown(event: KeyboardEvent): void {
    // Keys that belong to an input method keep their default action and neither move the selection
    // nor choose a row.
    if (belongsToInputMethod(event.nativeEvent)) return
    // Stops at the ends and does not wrap: with four rows, Down on index 3 stays at 3. With no
    // rows the inner minimum is -1, and the outer maximum lifts it back to 0.
    if (event.key === 'ArrowDown') setSelected(Math.max(0, Math.min(selected + 1, count - 1)))
    else if (event.key === 'ArrowUp') setSelected(Math.max(selected - 1, 0))
    else if (event.key === 'Enter') choose(selected, event.metaKey || event.ctrlKey)
    else return
    // Reached only for the three handled keys. It keeps the arrows from moving the caret in the
    // field; other keys have returned and type as usual.
    event.preventDefault()
  }

  const rowProps = (index: number) => ({
    type: 'button' as const,
    role: 'option',
    'aria-selected': index === selected,
    tabIndex: -1,
    className: `command-palette-item${index === selected ? ' selected' : ''}`,
    // Not when the list appears where the pointer rests.
    onPointerMove: () => setSelected(index),
    onClick: (event: { metaKey: boolean; ctrlKey: boolean }) =>
      choose(index, event.metaKey || event.ctrlKey),
  })
  return createPortal(
    // biome-ignore lint/a11y/noStaticElementInteractions: Escape and Back close it as well
    // biome-ignore lint/a11y/useKeyWithClickEvents: Escape and Back close it as well
    <div
      ref={backdrop}
      className="command-palette-backdrop"
      onClick={(event) => event.target === event.currentTarget && onClose()}
    >
      <div
        role="dialog"
        aria-modal="true"
        aria-label="Quick switcher"
        className="command-palette vault-quick-switcher"
      >
        <input
          className="command-palette-input"
          role="combobox"
          aria-label={placeholder}
          aria-expanded="true"
          aria-controls="quick-switcher-notes"
          // biome-ignore lint/a11y/noAutofocus: the dialog is there for this field
          autoFocus
          autoCapitalize="off"
          autoComplete="off"
          enterKeyHint="go"
          placeholder={placeholder}
          value={query}
          onChange={(event) => {
            setQuery(event.target.value)
            // A new query brings a new list, in which the old index could point at an unrelated
            // note or past the end. Enter right after typing therefore takes the first row.
            setSelected(0)
          }}
          onKeyDown={onKeyDown}
        />
        <div ref={list} id="quick-switcher-notes" role="listbox" className="command-palette-list">
          {found.map((note, index) => (
            <button key={note.path} {...rowProps(index)}>
              <span className="vault-quick-switcher-title">{note.title}</span>
              <span className="vault-quick-switcher-path">{note.path}</span>
            </button>
          ))}
          {creates && (
            <button {...rowProps(found.length)}>
              <span className="vault-quick-switcher-create">{createLabel(name)}</span>
            </button>
          )}
          {count === 0 && <div className="command-palette-empty">{emptyLabel}</div>}
        </div>
      </div>
    </div>,
    document.body,
  )
}
