import { useState } from 'react'
import { useAction } from '@/foundation/async/use-action'
import { useTimeFormat } from '@/foundation/time/use-time-format'
import { IconChatBubble, IconCheck, IconExternalLink } from '@/foundation/widgets/icons'
import { useMiniprogServices } from '../miniprog-services'
import type { MiniprogTaskQuestion, MiniprogTaskRun } from '../service/records'
import { isTaskOver } from '../service/task-order'
import type { MiniprogTranslate } from '../texts/use-miniprog-t'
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

interface TaskCardProps {
  run: MiniprogTaskRun
  onUpdate: (run: MiniprogTaskRun) => void
  onOpenChat: (run: MiniprogTaskRun) => void
  /** Conversations open in the app, not on the web. */
  inApp: boolean
  t: MiniprogTranslate
}

/** One run: what it is about, how far it is, and what it needs of the user. */
function MiniprogTaskCard({ run, onUpdate, onOpenChat, inApp, t }: TaskCardProps) {
  const { client } = useMiniprogServices()
  const { dateTime } = useTimeFormat()
  const { runId, status, goal, summary, notes, error, progress, paused, pending, sessionId } = run
  const isRunning = !isTaskOver(run)
  const action = useAction(async (act: () => Promise<MiniprogTaskRun>) => onUpdate(await act()))
  const act = (perform: () => Promise<MiniprogTaskRun>) => () => void action.run(perform)
  const { busy } = action

  return (
    <li className="m-task">
      <p className="m-task-head">
        <span className={`m-tag m-task-status is-${status}`}>
          {t(`miniprog.task.status.${status}`)}
        </span>
        <time>
          {run.origin === 'timer' && `${t('miniprog.task.origin_timer')} · `}
          {dateTime(run.createdAt)}
        </time>
      </p>
      <p className="m-task-goal">{goal}</p>
      <TaskFacts run={run} t={t} />
      {summary && <p className="m-task-text">{summary}</p>}
      {notes && (
        <details className="m-task-notes">
          <summary>{t('miniprog.task.notes')}</summary>
          <p className="m-task-text">{notes}</p>
        </details>
      )}
      {error && status !== 'succeeded' && !paused && <p className="m-task-error">{error}</p>}

      {paused && (
        <div className="m-task-request">
          <p>
            {t(`miniprog.task.paused.${paused.reason}`, {
              steps: run.steps,
              maxSteps: run.budget?.maxSteps ?? run.steps,
            })}
          </p>
          <div className="m-task-actions">
            <button
              type="button"
              className="m-button is-primary"
              disabled={busy}
              onClick={act(() => client.resumeTask(runId, 'continue'))}
            >
              {t('miniprog.task.continue', { steps: paused.addSteps, minutes: paused.addMinutes })}
            </button>
            <button
              type="button"
              className="m-button"
              disabled={busy}
              onClick={act(() => client.resumeTask(runId, 'end'))}
            >
              {t('miniprog.task.end')}
            </button>
          </div>
        </div>
      )}

      {isRunning && progress && !pending && <p className="m-task-progress">{progress}</p>}

      {pending && (
        <div className="m-task-request">
          {pending.kind === 'handoff' && (
            <>
              <p>{t('miniprog.task.handoff')}</p>
              {pending.handoff?.reason && <p>{pending.handoff.reason}</p>}
              {pending.handoff?.instructions && <p>{pending.handoff.instructions}</p>}
              {sessionId && (
                <button type="button" className="m-button" onClick={() => onOpenChat(run)}>
                  {t(inApp ? 'miniprog.task.handoff_open_app' : 'miniprog.task.handoff_open')}
                  {!inApp && <IconExternalLink size={16} />}
                </button>
              )}
            </>
          )}
          <TaskQuestions
            key={pending.id}
            questions={pending.questions ?? []}
            busy={busy}
            onSubmit={(answers) => {
              if (!sessionId) return
              void action.run(async () => {
                await client.answer(sessionId, pending.id, answers)
                return client.getTask(runId)
              })
            }}
            t={t}
          />
        </div>
      )}

      {action.error && (
        <p className="m-task-error" role="alert">
          {action.error}
        </p>
      )}
      <div className="m-task-actions">
        {sessionId && (
          <button
            type="button"
            className="m-button is-quiet is-small"
            onClick={() => onOpenChat(run)}
          >
            {inApp && <IconChatBubble size={16} />}
            {t(inApp ? 'miniprog.task.open_chat_app' : 'miniprog.task.open_chat')}
            {!inApp && <IconExternalLink size={16} />}
          </button>
        )}
        {isRunning && !paused && (
          <button
            type="button"
            className="m-button is-quiet is-danger is-small"
            disabled={busy}
            onClick={act(() => client.cancelTask(runId))}
          >
            {t('miniprog.task.stop')}
          </button>
        )}
      </div>
    </li>
  )
}

function TaskFacts({ run, t }: { run: MiniprogTaskRun; t: MiniprogTranslate }) {
  const { budget, steps, continues = 0, recipe } = run
  const facts = [
    budget &&
      t('miniprog.task.budget', {
        steps,
        maxSteps: budget.maxSteps,
        maxMinutes: budget.maxMinutes,
      }),
    budget && continues > 0 && t('miniprog.task.continued', { count: continues }),
    recipe && t('miniprog.task.recipe', { name: recipe.name }),
  ].filter(Boolean)
  return facts.length > 0 && <p className="m-task-facts">{facts.join(' · ')}</p>
}

interface TaskQuestionsProps {
  questions: MiniprogTaskQuestion[]
  busy: boolean
  onSubmit: (answers: { questionId: string; selectedOptionIds: string[] }[]) => void
  t: MiniprogTranslate
}

/** What is chosen stays when the answer could not be sent. */
function TaskQuestions({ questions, busy, onSubmit, t }: TaskQuestionsProps) {
  const [chosen, setChosen] = useState<Record<string, string[]>>({})
  if (questions.length === 0) return null

  const choose = ({ id, allowMultiple }: MiniprogTaskQuestion, option: string) =>
    setChosen((before) => {
      const ids = before[id] ?? []
      if (!allowMultiple) return { ...before, [id]: [option] }
      const others = ids.filter((other) => other !== option)
      return { ...before, [id]: others.length < ids.length ? others : [...ids, option] }
    })

  return (
    <>
      {questions.map((question) => (
        <fieldset key={question.id} className="m-task-question">
          <legend>{question.prompt}</legend>
          {question.options.map(({ id, label, description }) => {
            const isChosen = chosen[question.id]?.includes(id) ?? false
            return (
              <button
                key={id}
                type="button"
                className="m-task-option"
                aria-pressed={isChosen}
                onClick={() => choose(question, id)}
              >
                <span>
                  {label}
                  {description && <small>{description}</small>}
                </span>
                {isChosen && <IconCheck size={18} />}
              </button>
            )
          })}
        </fieldset>
      ))}
      <button
        type="button"
        className="m-button is-primary"
        disabled={busy || questions.some(({ id }) => !chosen[id]?.length)}
        onClick={() =>
          onSubmit(
            questions.map(({ id }) => ({ questionId: id, selectedOptionIds: chosen[id] ?? [] })),
          )
        }
      >
        {t('miniprog.task.answer')}
      </button>
    </>
  )
}
