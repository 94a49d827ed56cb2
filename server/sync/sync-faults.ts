import type { JsonObject } from '@/foundation/values/json-values'
import type { SyncReply } from '@/vault/wire/messages'

/** What goes wrong with the next requests of one kind. */
export interface SyncFault {
  op: string
  /** 1 unless set. */
  times?: number
  /** Answers this, and changes nothing. */
  answer?: JsonObject
  /** Adds this to the right answer, such as a policy. */
  addition?: JsonObject
}

/** Failures of the notes sync that tests ask for, each in the order of asking. */
export class SyncFaults {
  private readonly waiting: SyncFault[] = []

  add(fault: SyncFault): void {
    for (let left = fault.times ?? 1; left > 0; left -= 1) this.waiting.push(fault)
  }

  apply(op: unknown, answer: () => SyncReply): SyncReply {
    const index = this.waiting.findIndex((fault) => fault.op === op)
    const [fault] = index < 0 ? [] : this.waiting.splice(index, 1)
    return fault?.answer ?? { ...answer(), ...fault?.addition }
  }
}
