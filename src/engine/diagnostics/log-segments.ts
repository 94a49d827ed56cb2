/** The log of a chat is cut into files: one or more for each day that it was written. */
export interface LogFile {
  path: string
  size: number
  mtimeMs: number
}

const EXTENSION = '.jsonl'

function diagnosticSegmentName(prefix: string, day: string, number: number): string {
  return `${prefix}-${day}${number > 0 ? `-${number}` : ''}${EXTENSION}`
}

/** The number of a segment within its day, from 0; nothing for another file. */
function segmentNumber(name: string, prefix: string, day: string): number | undefined {
  if (name === diagnosticSegmentName(prefix, day, 0)) return 0
  const number = /-(\d+)\.jsonl$/.exec(name)?.[1]
  return number && name === diagnosticSegmentName(prefix, day, Number(number))
    ? Number(number)
    : undefined
}

/** The name of the file that takes a line of this size, perhaps a new one. */
export function pickLogSegmentFile(
  files: readonly { name: string; size: number }[],
  segment: { prefix: string; day: string; lineBytes: number; maxSegmentBytes: number },
): string {
  const { prefix, day, lineBytes, maxSegmentBytes } = segment
  const ofDay = files.flatMap(({ name, size }) => {
    const number = segmentNumber(name, prefix, day)
    return number === undefined ? [] : { name, size, number }
  })
  const withRoom = ofDay
    .sort((a, b) => b.number - a.number)
    .find(({ size }) => size === 0 || size + lineBytes <= maxSegmentBytes)
  const nextNumber = 1 + Math.max(-1, ...ofDay.map(({ number }) => number))
  return withRoom?.name ?? diagnosticSegmentName(prefix, day, nextNumber)
}

/** The oldest files, so many that the rest keeps within the limit. */
export function planDiagnosticPrune(files: readonly LogFile[], maxTotalBytes: number): LogFile[] {
  let total = files.reduce((sum, file) => sum + file.size, 0)
  return [...files]
    .sort((a, b) => a.mtimeMs - b.mtimeMs || (a.path < b.path ? -1 : 1))
    .filter((file) => {
      const isTooMuch = total > maxTotalBytes
      if (isTooMuch) total -= file.size
      return isTooMuch
    })
}
