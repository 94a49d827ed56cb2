import type { CloudAuth } from '@/api/http/client-headers'
import type { AvatarState } from '@/api/media/avatar-state'
import { useI18n } from '@/foundation/i18n/I18nProvider'
import { Placeholder } from '@/foundation/widgets/Placeholder'

/** How well the link to the computer holds. */
export type LinkTone = 'online' | 'warn' | 'offline'

interface ComputerHost {
  deviceId: string
  deviceName: string
  usedSlots: number
  access?: { passwordRequired?: boolean }
}

/** What the screen tells the shell of itself; an absent field leaves what was told before. */
export interface ComputerUiState {
  inChat: boolean
  title?: string
  hostName?: string | null
  connected?: boolean
  linkTone?: LinkTone
  hosts?: ComputerHost[]
  boundDeviceId?: string | null
  status?: string
}

interface ComputerChatScreenProps {
  auth: CloudAuth
  accountLabel: string
  accountAvatar: AvatarState | null
  active: boolean
  /** Each new value acts as Back inside the screen. */
  backSignal: number
  /** Connects to that computer; a new token repeats the request. */
  bindHostRequest: { deviceId: string; token: number } | null
  /** The screen has given up on the computer. */
  onAbandoned: () => void
  onSwitchLocal: () => void
  onUiState: (state: ComputerUiState) => void
}

export function ComputerChatScreen(_props: ComputerChatScreenProps) {
  const { t } = useI18n()
  return <Placeholder>{t('mobile.coming.computer')}</Placeholder>
}
