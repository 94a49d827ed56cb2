import { whenHere } from './open-database'
import { IS_NATIVE } from './platform-name'

const NAME = 'orbel-open-tab'
/** After a reload the browser may take a moment to let go of the page before it. */
const RELOAD_GRACE_MS = 500
const HANDOVER_MS = 3000

/**
 * Several tabs share one storage, and each would write its own list of chats over the others'.
 * So only the tab that holds this lock runs the app.
 */
export interface TabLock {
  /** Ends when this tab has the app. Tells when it has to wait because another tab has it. */
  hold(onOpenElsewhere: () => void): Promise<void>
  /** Lets the other tab finish writing, for 3 s at the most, and ends the waiting of `hold`. */
  takeOver(): Promise<void>
  /** What this tab has to write before it gives the app away. */
  beforeHandover(finishWriting: () => Promise<void>): void
}

/** `onLost` is called when another tab has taken the app: from then on this one writes nothing. */
export function createTabLock(onLost: () => void): TabLock {
  // Browsers offer locks only over HTTPS and on this computer; elsewhere every tab runs the app.
  const locks: LockManager | undefined = IS_NATIVE ? undefined : navigator.locks
  const requests = new BroadcastChannel(NAME)
  const waiting = new AbortController()
  let finishWriting = async () => {}
  let tellHeld = () => {}
  const held = new Promise<true>((resolve) => {
    tellHeld = () => resolve(true)
  })

  /** Once granted, this tab keeps the lock until it hands the app over. */
  function request(options: LockOptions): void {
    let isMine = false
    let isLost = false
    const keep = (lock: Lock | null) => {
      isMine = lock !== null
      isLost = !isMine
      if (isLost) return onLost()
      tellHeld()
      return new Promise<void>((release) => {
        requests.onmessage = () => {
          finishWriting().then(release, release)
        }
      })
    }
    const end = () => {
      if (!isLost && (isMine || !waiting.signal.aborted)) request({ ifAvailable: true })
    }
    // WebKit takes the lock from a page that the user leaves, and lets them come back to it. Who has handed
    // it over must not wait: the timers of a hidden tab are slow, and it would still write.
    locks?.request(NAME, options, keep).then(end, () => whenHere().then(end))
  }

  return {
    async hold(onOpenElsewhere) {
      if (!locks) return
      request({ signal: waiting.signal })
      // A slow browser takes its time with a lock that nobody has.
      while (!(await Promise.race([held, after(RELOAD_GRACE_MS)]))) {
        const { held: taken = [] } = await locks.query()
        if (!taken.some(({ name }) => name === NAME)) continue
        // By now this tab itself may have it.
        if (!(await Promise.race([held, false]))) onOpenElsewhere()
        break
      }
      await held
    },

    async takeOver() {
      requests.postMessage('take over')
      if (await Promise.race([held, after(HANDOVER_MS)])) return
      waiting.abort()
      request({ steal: true })
    },

    beforeHandover(finish) {
      finishWriting = finish
    },
  }
}

const after = (ms: number) => new Promise<false>((end) => setTimeout(end, ms, false))
