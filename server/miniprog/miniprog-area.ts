import { zonedIsoTime } from '@/foundation/time/zoned-time'
import type { ServerCore } from '../core/server-core'
import { SecretVault } from '../secrets/secret-vault'
import { guideTool } from './authoring/guide-tool'
import { aiAsk } from './calls/ai-ask'
import { ProgramCalls } from './calls/program-calls'
import { ProgramJobs } from './jobs/program-jobs'
import { ProgramTimers } from './jobs/program-timers'
import { registerTiles } from './map/tile-routes'
import { registerMarket } from './market/market-routes'
import { Backups } from './packages/backups'
import { PackageImport } from './packages/package-import'
import { registerPackages } from './packages/package-routes'
import { Publishers } from './packages/publishers'
import { takeOverAgreements } from './program/agreements'
import { registerPrograms } from './program/program-routes'
import { ProgramSecrets } from './program/program-secrets'
import { ProgramStore } from './program/program-store'
import { ProgramTasks } from './tasks/program-tasks'
import { registerBackgroundWork } from './tasks/task-routes'

const todayIn = (zone: string) => zonedIsoTime(new Date(), zone).local.slice(0, 10)

/** What mini programs are, keep and run. */
export function registerMiniprog(core: ServerCore): void {
  const programs = new ProgramStore(core.state)
  for (const { id } of core.accounts.all()) {
    for (const program of programs.known(id)) takeOverAgreements(program)
  }
  const secrets = new ProgramSecrets(new SecretVault(core))
  const calls = new ProgramCalls(secrets)
  calls.add('ai.ask', aiAsk(core))
  const jobs = new ProgramJobs(calls)
  const tasks = new ProgramTasks(core, calls)
  const timers = new ProgramTimers(core, programs, calls, {
    job: (call, { job = '', name }) => jobs.run(call, job, { today: todayIn(call.tz) }, name),
    task: async (call, { goal }) => tasks.start({ ...call, params: { goal } }, 'timer'),
  })
  registerPrograms(core, { programs, secrets, calls, tasks })
  registerBackgroundWork(core, programs, tasks, timers)

  const publishers = new Publishers(core.state)
  const backups = new Backups(core, programs, publishers)
  const packages = new PackageImport(programs, publishers, backups)
  registerTiles(core)
  registerMarket(core, { programs, packages, publishers })
  core.tools.push(guideTool)
  registerPackages(core, { programs, publishers, backups, packages })
}
