import { createStore } from '@/foundation/state/store'
import { cacheThenNetwork, type OfflineStore } from '../offline/cached-fetch'
import { miniprogCacheKeys } from '../offline/offline-cache'
import type { MiniprogClient } from '../service/miniprog-client'
import type {
  MiniprogJobRun,
  MiniprogSettings,
  MiniprogTaskRun,
  MiniprogTimer,
} from '../service/records'
import { sortTaskRuns } from '../service/task-order'

const MOST_TASKS = 30
const LISTS = ['tasks', 'settings', 'timers', 'jobs'] as const

interface ListsState {
  tasks: MiniprogTaskRun[]
  settings: MiniprogSettings | null
  timers: MiniprogTimer[]
  jobs: MiniprogJobRun[]
}

/** What the tabs beside the page show. Failures leave them as they are. */
export class ProgramLists {
  readonly store = createStore<ListsState>({ tasks: [], settings: null, timers: [], jobs: [] })
  private hasEnded = false
  private askedCount = 0
  /** For each list, the number of the question whose answer it shows. */
  private readonly shown = { tasks: 0, settings: 0, timers: 0, jobs: 0 }

  constructor(
    private readonly pkg: string,
    private readonly client: Pick<
      MiniprogClient,
      'listTasks' | 'settings' | 'listTimers' | 'listJobRuns'
    >,
    private readonly cache: OfflineStore,
  ) {}

  private readonly loaders: { [Name in keyof ListsState]: () => Promise<ListsState[Name]> } = {
    tasks: () => this.client.listTasks(this.pkg),
    settings: () => this.client.settings(this.pkg),
    timers: () => this.client.listTimers(this.pkg),
    jobs: () => this.client.listJobRuns(this.pkg),
  }

  /** At first the stored copies, and then what the service says. */
  load(): void {
    const asked = ++this.askedCount
    const load = <Name extends keyof ListsState>(name: Name) =>
      cacheThenNetwork<ListsState[Name]>(
        this.cache,
        miniprogCacheKeys[name](this.pkg),
        this.loaders[name],
        ({ value, source }) => {
          // The stored copy is for the start alone: it lacks what the user has changed since.
          if (source === 'network' || this.shown[name] === 0) this.show(name, value, asked)
        },
      ).catch(() => {})
    for (const name of LISTS) void load(name)
  }

  /** Asks the service for these lists once more. */
  async refresh(names: string[]): Promise<void> {
    const asked = ++this.askedCount
    const ask = async <Name extends keyof ListsState>(name: Name) => {
      try {
        this.show(name, await this.loaders[name](), asked)
      } catch {
        // What is shown stays.
      }
    }
    await Promise.all(LISTS.filter((name) => names.includes(name)).map(ask))
  }

  /** What was asked before the shown answer, or before the user's last change, is out of date. */
  private show<Name extends keyof ListsState>(
    name: Name,
    value: ListsState[Name],
    asked: number,
  ): void {
    if (this.hasEnded || asked < this.shown[name]) return
    this.shown[name] = asked
    const list = name === 'tasks' ? sortTaskRuns(value as MiniprogTaskRun[]) : value
    this.store.set({ [name]: list })
  }

  /** Takes what a change by the user has led to. */
  change(changes: Partial<ListsState>): void {
    if (this.hasEnded) return
    this.askedCount += 1
    for (const name of LISTS) if (name in changes) this.shown[name] = this.askedCount
    this.store.set(changes)
  }

  putTask(run: MiniprogTaskRun): void {
    const others = this.store.get().tasks.filter(({ runId }) => runId !== run.runId)
    this.change({ tasks: sortTaskRuns([run, ...others]).slice(0, MOST_TASKS) })
  }

  end(): void {
    this.hasEnded = true
  }
}
