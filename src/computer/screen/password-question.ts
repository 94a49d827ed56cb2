import { createStore, type Store } from '@/foundation/state/store'
import type { HarnessPasswordPrompt } from '../link/harness-records'

export interface PasswordQuestion {
  store: Store<{ request: HarnessPasswordPrompt | null; isVerifying: boolean }>
  /** The link waits for this answer. */
  prompt: (request: HarnessPasswordPrompt) => Promise<string | null>
  submit: (password: string) => void
  cancel: () => void
  /** The computer has decided. */
  settle: () => void
}

/** Carries the password from the sheet to the link, which asks for it; nobody keeps it. */
export function createPasswordQuestion(): PasswordQuestion {
  const store = createStore<{ request: HarnessPasswordPrompt | null; isVerifying: boolean }>({
    request: null,
    isVerifying: false,
  })
  let waiting: ((password: string | null) => void) | null = null

  function answer(password: string | null): void {
    const resolve = waiting
    waiting = null
    resolve?.(password)
  }

  return {
    store,
    prompt(request) {
      answer(null)
      store.set({ request, isVerifying: false })
      return new Promise((resolve) => {
        waiting = resolve
      })
    },
    submit(password) {
      if (!waiting) return
      store.set({ isVerifying: true })
      answer(password)
    },
    cancel() {
      store.set({ request: null, isVerifying: false })
      answer(null)
    },
    settle() {
      // The answer for one computer must not close the question of another.
      if (!waiting) store.set({ request: null, isVerifying: false })
    },
  }
}
