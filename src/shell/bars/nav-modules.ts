import type { MobileModuleId } from '@/foundation/layout/side-rail-back'
import type { TextKey } from '@/foundation/strings'
import { IconBook, IconChatBubble, IconGear, IconGrid } from '@/foundation/widgets/icons'

interface NavModule {
  id: MobileModuleId
  labelKey: TextKey
  Icon: typeof IconBook
}

export const NAV_MODULES: readonly NavModule[] = [
  { id: 'chat', labelKey: 'nav.chat', Icon: IconChatBubble },
  { id: 'vault', labelKey: 'nav.vault', Icon: IconBook },
  { id: 'miniprog', labelKey: 'nav.miniprog', Icon: IconGrid },
  { id: 'settings', labelKey: 'nav.settings', Icon: IconGear },
]
