import type { Extension } from '@codemirror/state'
import { selectAllWithinField } from '../live/select-all'
import { typingOverLines } from '../live/typing-over-lines'
import { liveTableTheme } from './live-table-theme'
import { tableCursor } from './table-cursor'
import { tableDeletion } from './table-deletion'
import { liveTableField } from './table-field'

/** Tables of the note as tables, typed into cell by cell. */
export const liveTableExtensions: Extension = [
  liveTableField,
  tableDeletion,
  tableCursor,
  selectAllWithinField,
  typingOverLines,
  liveTableTheme,
]
