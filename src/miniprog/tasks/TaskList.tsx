import type { MiniprogTaskRun } from '../service/records'
import type { MiniprogTranslate } from '../texts/use-miniprog-t'
import { MiniprogTaskCard } from './TaskCard'
import './tasks.css'

export interface TaskListProps {
  /** In the order in which they stand. */
  runs: MiniprogTaskRun[]
  onUpdate: (run: MiniprogTaskRun) => void
  onOpenChat: (run: MiniprogTaskRun) => void
  /** Conversations open in the app, not on the web. */
  inApp: boolean
  t: MiniprogTranslate
}

/** What the program has set agents to do. */
export function MiniprogTaskList({ runs, ...card }: TaskListProps) {
  if (runs.length === 0) return <p className="m-runner-empty">{card.t('miniprog.tasks.empty')}</p>
  return (
    <ul className="m-tasks">
      {runs.map((run) => (
        <MiniprogTaskCard key={run.runId} run={run} {...card} />
      ))}
    </ul>
  )
}
