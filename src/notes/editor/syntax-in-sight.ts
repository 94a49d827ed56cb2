import { forceParsing, syntaxTreeAvailable } from '@codemirror/language'
import { type EditorView, ViewPlugin } from '@codemirror/view'

const SLICE_MS = 25
const PAUSE_MS = 50

/**
 * The editor reads a long note in three seconds or, until the user writes, not at all. On a slow
 * phone its later pages would stay without tables and colours, so whatever is in sight gets read.
 */
export const syntaxInSight = ViewPlugin.define((view) => {
  let timer: ReturnType<typeof setTimeout> | undefined
  const readOn = () => {
    timer = undefined
    if (!isRead(view)) forceParsing(view, view.viewport.to, SLICE_MS)
    schedule()
  }
  const schedule = () => {
    if (timer === undefined && !isRead(view)) timer = setTimeout(readOn, PAUSE_MS)
  }
  return {
    update: schedule,
    destroy: () => clearTimeout(timer),
  }
})

const isRead = ({ state, viewport }: EditorView) => syntaxTreeAvailable(state, viewport.to)
