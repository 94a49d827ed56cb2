import type {
  HarnessPromptAnswer,
  HarnessSubmitInput,
  HarnessSubmitResult,
} from '@/computer/link/harness-records'
import type { HostSession } from './host-record'
import type { HostTurn } from './host-turn'

/** What a simulated computer has of the agent that runs on it. */
export interface HostAgent {
  readonly usedSlots: number
  of(session: HostSession): HostTurn | undefined
  /** Another task takes all that is free, for a while. */
  occupy(ms: number): void
  respond(session: HostSession, answer: HarnessPromptAnswer): void
  submit(phoneId: string, input: HarnessSubmitInput): HarnessSubmitResult
}
