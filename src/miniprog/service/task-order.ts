import type { MiniprogTaskRun } from './records'

export const isTaskOver = ({ status }: Pick<MiniprogTaskRun, 'status'>): boolean =>
  status === 'succeeded' || status === 'failed' || status === 'cancelled'

/** Running ones first, then the newest. */
export const sortTaskRuns = (runs: MiniprogTaskRun[]): MiniprogTaskRun[] =>
  [...runs].sort(
    (a, b) =>
      Number(isTaskOver(a)) - Number(isTaskOver(b)) ||
      laterFirst(a.createdAt, b.createdAt) ||
      laterFirst(a.runId, b.runId),
  )

const laterFirst = (a: string, b: string) => (a === b ? 0 : a < b ? 1 : -1)
