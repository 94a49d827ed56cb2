import { useMemo } from 'react'
import { type DiffRow, diffLines } from './line-diff'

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
      <pre className="m-diff-lines">
        {runsOf(rows).map(({ type, start, lines }) => (
          <span key={start} className={`m-diff-run is-${type}`}>
            {lines.map((text) => `${SIGNS[type]} ${text || ' '}\n`)}
          </span>
        ))}
      </pre>
    </figure>
  )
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
