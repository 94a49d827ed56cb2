import { useI18n } from '@/foundation/i18n/I18nProvider'
import type { ReachabilityMonitor } from '@/foundation/network/reachability'
import { IconGrid } from '@/foundation/widgets/icons'
import { Placeholder } from '@/foundation/widgets/Placeholder'
import type { PinAnswer } from '@/platform/app/shortcuts'
import type { MiniprogShortcut } from './links/shortcut-list'

export interface MiniprogShortcutsApi {
  isShortcut: (pkg: string) => boolean
  canAddMore: boolean
  maxCount: number
  onToggleShortcut: (app: MiniprogShortcut) => { added: boolean; limitReached: boolean }
  /** Android only. */
  onPinToHomeScreen?: (app: MiniprogShortcut) => Promise<PinAnswer>
}

interface MiniprogPageProps {
  host: 'web'
  networkStatus: ReachabilityMonitor
  compact: boolean
  showHeader: boolean
  hideBack: boolean
  signedIn: boolean
  onRequestLogin: () => void
  /** Starts a chat in which a new mini program is built. */
  onCreate: (prompt: string) => Promise<void>
  openPkg: string | null
  onOpenPkgChange: (pkg: string | null) => void
  onOpenTaskChat: (serverSessionId: string, title: string) => Promise<void>
  shortcuts: MiniprogShortcutsApi
}

export function MiniprogPage(_props: MiniprogPageProps) {
  const { t } = useI18n()
  return <Placeholder icon={<IconGrid size={32} />}>{t('mobile.coming.miniprog')}</Placeholder>
}
