import { lateScreen } from '@/foundation/widgets/late-screen'
import { CloudSecretsPanel, MiniprogSettings } from '../settings/settings-screens'

/** What a start does without, though it is there before most first taps, and then also without a network. */
export const ComputerChatScreen = lateScreen(() =>
  import('@/computer/ComputerChatScreen').then((module) => module.ComputerChatScreen),
)
export const MiniprogPane = lateScreen(() =>
  import('./MiniprogPane').then((module) => module.MiniprogPane),
)

const START_MS = 3000

/** Returns how to call it off. */
export function loadLateScreens(): () => void {
  const timer = setTimeout(() => {
    for (const screen of [ComputerChatScreen, MiniprogPane, MiniprogSettings, CloudSecretsPanel]) {
      void screen.load().catch(() => {})
    }
  }, START_MS)
  return () => clearTimeout(timer)
}
