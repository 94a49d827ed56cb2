import { useEffect } from 'react'
import { useClient } from '@/client/ClientProvider'
import { useLatest } from '@/foundation/async/use-latest'
import type { MobileModuleId } from '@/foundation/layout/side-rail-back'
import { networkStatus } from '@/foundation/network/network-status'
import { notifyMiniprogShow } from '@/miniprog/bridge/show-event'
import { getHost } from '@/platform/host'
import type { ChatSource } from '../navigation/navigation'

interface ShownScreen {
  activeModule: MobileModuleId
  chatSource: ChatSource
  inChat: boolean
}

/** What the screens do when the app leaves the foreground and returns; the client has its own part. */
export function useAppLifecycle(shown: ShownScreen): void {
  const client = useClient()
  const latest = useLatest(shown)

  useEffect(
    () =>
      getHost().app.onActiveChange((active) => {
        if (!active) {
          console.warn('[MobileShell] app background')
          client.releaseMemoryPressure('background')
          return
        }
        console.warn('[MobileShell] app foreground', latest.current)
        void networkStatus.refresh()
        if (latest.current.activeModule === 'miniprog') notifyMiniprogShow()
      }),
    [client, latest],
  )
}
