import { useMemo } from 'react'
import { scrolledByKeys } from '@/foundation/layout/keys-scroll'
import { type DiffRow, diffLines } from '@/foundation/values/line-diff'
import './tools.css'

const SIGNS = { same: ' ', del: '−', add: '+' }

interface LineDiffViewProps {
  /** Absent when the file is new. */
  before?: string
  after: string
}

/** What a tool changed in a file. */
export function LineDiffView({ before, after }: LineDiffViewProps) {
  const rows = useMemo(() => diffLines(before ?? '', after), [before, after])
  const count = (type: DiffRow['type']) => rows.filter((row) => row.type === type).length
  const kind = before === undefined ? 'created' : after === '' ? 'deleted' : 'modified'
  return (
    <figure className="m-diff">
      <figcaption className="m-diff-summary">
        <span className={`m-tag is-${kind}`}>{kind}</span>
        <span className="m-diff-added">+{count('add')}</span>{' '}
        <span className="m-diff-deleted">−{count('del')}</span>
      </figcaption>
      <pre ref={shownFromChange} className="m-diff-lines">
        {runsOf(rows).map(({ type, start, lines }) => (
          <span key={start} className={`m-diff-run is-${type}`}>
            {lines.map((text) => `${SIGNS[type]} ${text || ' '}\n`)}
          </span>
        ))}
      </pre>
    </figure>
  )
}

/** Of a long file, the box holds a few lines only. */
function shownFromChange(box: HTMLElement | null) {
  const change = box?.querySelector('.is-add, .is-del')
  if (box && change) {
    const place = change.getBoundingClientRect().top - box.getBoundingClientRect().top
    box.scrollTop = place - box.clientHeight / 3
  }
  return scrolledByKeys(box)
}

/** Lines that follow each other with the same sign are drawn as one: files can be long. */
function runsOf(rows: DiffRow[]) {
  const runs: { type: DiffRow['type']; start: number; lines: string[] }[] = []
  rows.forEach(({ type, text }, index) => {
    const run = runs.at(-1)
    if (run?.type === type) run.lines.push(text)
    else runs.push({ type, start: index, lines: [text] })
  })
  return runs
}
