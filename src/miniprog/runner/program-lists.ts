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
import { sortTaskRuns } from '../tasks/task-order'

const MOST_TASKS = 30
const LISTS = ['tasks', 'settings', 'timers', 'jobs'] as const

export interface ListsState {
  tasks: MiniprogTaskRun[]
  settings: MiniprogSettings | null
  timers: MiniprogTimer[]
  jobs: MiniprogJobRun[]
}

/** What the tabs beside the page show. Failures leave them as they are. */
export class ProgramLists {
  readonly store = createStore<ListsState>({ tasks: [], settings: null, timers: [], jobs: [] })
  private hasEnded = false

  constructor(
    private readonly pkg: string,
    private readonly client: Pick<
      typeof MiniprogClient,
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

  /** The stored copies at once, and what the service says after them. */
  load(): void {
    const load = <Name extends keyof ListsState>(name: Name) =>
      cacheThenNetwork<ListsState[Name]>(
        this.cache,
        miniprogCacheKeys[name](this.pkg),
        this.loaders[name],
        ({ value }) => this.show(name, value),
      ).catch(() => {})
    for (const name of LISTS) void load(name)
  }

  /** Asks the service for these lists once more. */
  async refresh(names: string[]): Promise<void> {
    const ask = async <Name extends keyof ListsState>(name: Name) => {
      try {
        this.show(name, await this.loaders[name]())
      } catch {
        // What is shown stays.
      }
    }
    await Promise.all(LISTS.filter((name) => names.includes(name)).map(ask))
  }

  private show<Name extends keyof ListsState>(name: Name, value: ListsState[Name]): void {
    const shown = name === 'tasks' ? sortTaskRuns(value as MiniprogTaskRun[]) : value
    this.change({ [name]: shown })
  }

  change(changes: Partial<ListsState>): void {
    if (!this.hasEnded) this.store.set(changes)
  }

  putTask(run: MiniprogTaskRun): void {
    const others = this.store.get().tasks.filter(({ runId }) => runId !== run.runId)
    this.change({ tasks: sortTaskRuns([run, ...others]).slice(0, MOST_TASKS) })
  }

  end(): void {
    this.hasEnded = true
  }
}
