import type { CloudJob } from '@/api/chat/cloud-chat-records'
import type { TurnEventFields } from '@/api/turn-events/turn-events'
import { MAX_ROUNDS } from './run-agent'

const PACK_INDEX = '/_index.md'

/** Nobody reads a background task while it runs: only its step and its files count. */
export class TaskProgress {
  rounds = 0
  /** The folders of files that the user is to look through. */
  readonly packs: string[] = []

  constructor(private readonly task: CloudJob) {}

  readonly follow = (event: TurnEventFields): void => {
    if (event.type === 'response-started') {
      this.rounds += 1
      this.show('thinking')
    } else if (event.type === 'delta') this.show('writing')
    else if (event.type === 'tool-start') this.show(event.tool.toolName)
    else if (event.type === 'artifact-upsert') {
      const { path } = event.artifact
      if (path.endsWith(PACK_INDEX)) this.packs.push(path.slice(0, -PACK_INDEX.length))
    }
  }

  private show(step: string): void {
    this.task.progress = { round: this.rounds, maxRounds: MAX_ROUNDS, step }
  }
}
