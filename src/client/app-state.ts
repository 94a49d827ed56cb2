import { getHost } from '@/platform/host'
import { IS_NATIVE } from '@/platform/platform-name'
import { trafficCounter } from '@/vault/status/traffic-counter'
import type { MobileClient } from './mobile-client'

/** What a phone's app does when it leaves the screen and when it comes back. */
export interface AppStateMembers {
  _handleAppBackground(): void
  _handleAppForeground(): Promise<void>
}

export function appStateMembers(
  client: Pick<
    MobileClient,
    | '_activeTurnSessionIds'
    | '_backgroundedLocalTurnSessionId'
    | '_interruptLocalTurnForBackground'
    | '_isLocalTurnOver'
    | '_localTurnOf'
    | '_resumeCloudTurnsOnStartup'
  >,
): AppStateMembers {
  return {
    _handleAppBackground() {
      for (const id of client._activeTurnSessionIds) {
        if (client._localTurnOf(id)) client._backgroundedLocalTurnSessionId = id
      }
    },

    async _handleAppForeground() {
      const sessionId = client._backgroundedLocalTurnSessionId
      client._backgroundedLocalTurnSessionId = null
      const turn = sessionId && client._localTurnOf(sessionId)
      await client._resumeCloudTurnsOnStartup()
      // The user may have stopped it meanwhile, and have asked for another reply.
      if (turn && !client._isLocalTurnOver(turn)) {
        await client._interruptLocalTurnForBackground(turn.sessionId)
      }
    },
  }
}

export function followAppState(
  client: Pick<
    MobileClient,
    | 'refreshUserData'
    | '_chatNotify'
    | '_finishWriting'
    | '_handleAppBackground'
    | '_handleAppForeground'
    | '_registerDevice'
  >,
): void {
  globalThis.document?.addEventListener('visibilitychange', () => {
    if (document.visibilityState === 'hidden') {
      // Phones end hidden apps without a word.
      void client._finishWriting()
      void trafficCounter.flush()
    } else {
      void client.refreshUserData()
      void client._registerDevice()
    }
  })
  if (IS_NATIVE) {
    getHost().app.onActiveChange((active) => {
      if (active) {
        void client.refreshUserData()
        void client._registerDevice()
        void client._handleAppForeground()
        client._chatNotify.start()
      } else {
        client._handleAppBackground()
        client._chatNotify.stop()
      }
    })
  }
}
