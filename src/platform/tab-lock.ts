const NAME = 'orbel-open-tab'
/** After a reload the browser may take a moment to let go of the page before it. */
const RELOAD_GRACE_MS = 500
const HANDOVER_MS = 3000

/**
 * Several tabs share one storage, and each would write its own list of chats over the others'.
 * So only the tab that holds this lock runs the app.
 */
export interface TabLock {
  /** False when another tab has the app open. */
  hold(): Promise<boolean>
  /** Asks the other tab to finish writing, and takes the app from it after 3 s at the latest. */
  takeOver(): Promise<void>
  /** What this tab has to write before it gives the app away. */
  beforeHandover(finishWriting: () => Promise<void>): void
}

/** `onLost` is called when another tab has taken the app: from then on this one writes nothing. */
export function createTabLock(onLost: () => void): TabLock {
  // Browsers offer locks only over HTTPS and on this computer; elsewhere every tab runs the app.
  const locks: LockManager | undefined = navigator.locks
  const requests = new BroadcastChannel(NAME)
  let finishWriting = async () => {}

  /** Ends when this tab has the lock, which it then keeps until the handover. */
  function acquire(options: LockOptions): Promise<void> {
    return new Promise((resolve, reject) => {
      let held = false
      const keep = () => {
        held = true
        resolve()
        return handover()
      }
      locks?.request(NAME, options, keep).then(onLost, (error) => (held ? onLost() : reject(error)))
    })
  }

  function handover(): Promise<void> {
    return new Promise((release) => {
      requests.onmessage = () => {
        finishWriting().then(release, release)
      }
    })
  }

  return {
    async hold() {
      if (!locks) return true
      return acquire({ signal: AbortSignal.timeout(RELOAD_GRACE_MS) }).then(
        () => true,
        () => false,
      )
    },

    async takeOver() {
      requests.postMessage('take over')
      await acquire({ signal: AbortSignal.timeout(HANDOVER_MS) }).catch(() =>
        acquire({ steal: true }),
      )
    },

    beforeHandover(finish) {
      finishWriting = finish
    },
  }
}
