import type { ToolExecution, TurnArtifact } from '@/foundation/records/chat-records'
import type { AgentVoice } from './agent-voice'

const PACK_INDEX = '/_index.md'

/** Nobody reads a background task while it runs: only its step, its files and its result count. */
export class TaskVoice implements AgentVoice {
  rounds = 0
  /** The text of the newest round; at the end, the result. */
  result = ''
  /** The folders of files that the user is to look through. */
  readonly packs: string[] = []

  constructor(private readonly onStep: (step: string, round: number) => void) {}

  beginRound(): void {
    this.rounds += 1
    this.result = ''
    this.onStep('thinking', this.rounds)
  }

  think(): void {}

  say(text: string): void {
    if (!this.result) this.onStep('writing', this.rounds)
    this.result += text
  }

  settleNarration(): void {}

  prepareTool(): void {}

  startTool({ toolName }: ToolExecution): void {
    this.onStep(toolName, this.rounds)
  }

  endTool(): void {}

  deliver({ path }: TurnArtifact): void {
    if (path.endsWith(PACK_INDEX)) this.packs.push(path.slice(0, -PACK_INDEX.length))
  }

  retract(): void {}
}
