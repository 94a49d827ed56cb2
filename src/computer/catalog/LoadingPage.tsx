import { useI18n } from '@/foundation/i18n/I18nProvider'
import { useStore } from '@/foundation/state/store'
import { Placeholder } from '@/foundation/widgets/Placeholder'
import { Spinner } from '@/foundation/widgets/Spinner'
import { OfflineStatus } from '../conversation/OfflineSheet'
import type { ComputerChat } from '../screen/computer-chat'
import '../screen/computer-status.css'
import './catalog.css'

/** A task is on its way from the computer. */
export function LoadingPage({ chat }: { chat: ComputerChat }) {
  const { t } = useI18n()
  const title = useStore(chat.core.store, ({ openTitle }) => openTitle)
  return (
    <div className="m-computer-home">
      <Placeholder icon={<Spinner />} title={title}>
        {t('chat.loading')}
      </Placeholder>
      <OfflineStatus chat={chat} />
    </div>
  )
}
