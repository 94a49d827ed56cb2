import { createStore } from '@/foundation/state/store'
import type { MiniprogCapabilityReport, VaultAccess } from '../service/records'

/** What a program, or the app on its behalf, asks the user. */
export type MiniprogDialogRequest =
  | { kind: 'host'; report: MiniprogCapabilityReport }
  | { kind: 'grant'; path: string; access: VaultAccess }
  | { kind: 'confirm'; text: string }

interface Asked {
  question: MiniprogDialogRequest
  /** The page load that asked. */
  owner: unknown
  /** Undefined: nobody has answered, and nobody will. */
  resolve: (answer: boolean | undefined) => void
}

/** One question after the other, each with an answer of its own. */
export class QuestionQueue {
  /** The count tells two questions of the same words apart. */
  readonly store = createStore<{ shown: MiniprogDialogRequest | null; count: number }>({
    shown: null,
    count: 0,
  })
  private asked: Asked[] = []
  private isHeld = false

  /** Resolves to undefined when the page that asked has gone. */
  ask(question: MiniprogDialogRequest, owner: unknown): Promise<boolean | undefined> {
    return new Promise((resolve) => {
      this.asked.push({ question, owner, resolve })
      this.showNext()
    })
  }

  answer(question: MiniprogDialogRequest, isYes: boolean): void {
    const [first] = this.asked
    if (!first || first.question !== question || this.store.get().shown !== question) return
    this.asked.shift()
    first.resolve(isYes)
    this.showNext()
  }

  /** While the user has other things to do, questions wait. */
  hold(isHeld: boolean): void {
    this.isHeld = isHeld
    this.showNext()
  }

  /** Takes back what a page has asked that is gone by now. */
  withdraw(owner: unknown): void {
    const gone = this.asked.filter((asked) => asked.owner === owner)
    this.asked = this.asked.filter((asked) => asked.owner !== owner)
    for (const { resolve } of gone) resolve(undefined)
    this.showNext()
  }

  private showNext(): void {
    const next = this.isHeld ? null : (this.asked[0]?.question ?? null)
    if (next === this.store.get().shown) return
    this.store.set(({ count }) => ({ shown: next, count: count + 1 }))
  }
}
