import { useEffect } from 'react'
import { useClient } from '@/client/ClientProvider'
import { useLatest } from '@/foundation/async/use-latest'
import { networkStatus } from '@/foundation/network-status'
import { getHost } from '@/platform/host'

/** Tells the mini program on screen that it is seen again. */
const MINIPROG_SHOW_EVENT = 'orbel:miniprog-show'

/** What the screens do when the app leaves the foreground and returns; the client has its own part. */
export function useAppLifecycle(showsMiniprograms: boolean): void {
  const client = useClient()
  const latest = useLatest(showsMiniprograms)

  useEffect(
    () =>
      getHost().app.onActiveChange((active) => {
        if (!active) {
          client.releaseMemoryPressure('background')
          return
        }
        void networkStatus.refresh()
        if (latest.current) document.dispatchEvent(new CustomEvent(MINIPROG_SHOW_EVENT))
      }),
    [client, latest],
  )
}
