import type { MiniprogTaskRun } from '../service/records'
import { MiniprogTaskCard, type TaskCardProps } from './TaskCard'
import './tasks.css'

interface TaskListProps extends Omit<TaskCardProps, 'run'> {
  /** In the order in which they stand. */
  runs: MiniprogTaskRun[]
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
