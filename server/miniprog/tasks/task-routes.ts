import { MINIPROG_API_BASE } from '@/api/miniprog/requests'
import { asText } from '@/foundation/values/json-values'
import { isTaskOver } from '@/miniprog/service/task-order'
import { ApiError } from '../../core/api-error'
import { readBody } from '../../core/request-body'
import type { ServerCore } from '../../core/server-core'
import type { ProgramTimers } from '../jobs/program-timers'
import type { ProgramStore } from '../program/program-store'
import type { ProgramTasks } from './program-tasks'

const SHOWN_RUNS = 30

/** What programs do beside their pages: tasks of agents, jobs and timers. */
export function registerBackgroundWork(
  { signedIn }: Pick<ServerCore, 'signedIn'>,
  programs: ProgramStore,
  tasks: ProgramTasks,
  timers: ProgramTimers,
): void {
  signedIn.get(`${MINIPROG_API_BASE}/apps/:pkg/tasks`, (c) => {
    const { pkg } = programs.get(c.var.account.id, c.req.param('pkg'))
    const runs = tasks.list(c.var.account, pkg)
    const { key, active, exclusive } = c.req.query()
    if (key !== undefined) {
      const run = runs.find((known) => known.key === key)
      if (!run) throw new ApiError(404, 'There is no such task', 'NOT_FOUND')
      return c.json({ run })
    }
    const asked = runs.filter(
      (run) =>
        (!active || !isTaskOver(run)) && (exclusive === undefined || run.exclusive === exclusive),
    )
    return c.json({ runs: asked.slice(0, SHOWN_RUNS) })
  })

  signedIn.delete(`${MINIPROG_API_BASE}/apps/:pkg/tasks`, (c) => {
    const { pkg } = programs.get(c.var.account.id, c.req.param('pkg'))
    return c.json(tasks.clear(c.var.account, pkg))
  })

  signedIn.get(`${MINIPROG_API_BASE}/tasks/:id`, (c) =>
    c.json({ run: tasks.get(c.var.account, c.req.param('id')) }),
  )

  signedIn.post(`${MINIPROG_API_BASE}/tasks/:id/cancel`, (c) => {
    const run = tasks.get(c.var.account, c.req.param('id'))
    tasks.cancel(c.var.account, run)
    return c.json({ run })
  })

  signedIn.post(`${MINIPROG_API_BASE}/tasks/:id/continue`, async (c) => {
    const run = tasks.get(c.var.account, c.req.param('id'))
    tasks.resume(c.var.account, run, asText((await readBody(c)).decision) ?? '')
    return c.json({ run })
  })

  signedIn.get(`${MINIPROG_API_BASE}/apps/:pkg/jobs`, (c) =>
    c.json({ runs: programs.get(c.var.account.id, c.req.param('pkg')).record.jobRuns }),
  )

  signedIn.get(`${MINIPROG_API_BASE}/apps/:pkg/timers`, (c) =>
    c.json({ timers: programs.get(c.var.account.id, c.req.param('pkg')).record.timers }),
  )

  signedIn.post(`${MINIPROG_API_BASE}/apps/:pkg/timers`, async (c) => {
    const wanted = await readBody(c)
    const program = programs.get(c.var.account.id, c.req.param('pkg'))
    return c.json({ timer: timers.set({ program }, wanted) })
  })

  signedIn.delete(`${MINIPROG_API_BASE}/apps/:pkg/timers`, (c) => {
    timers.remove(programs.get(c.var.account.id, c.req.param('pkg')), c.req.query('name') ?? '')
    return c.json({})
  })
}
