import { useI18n } from '@/foundation/i18n/I18nProvider'
import { useStore } from '@/foundation/state/store'
import { Placeholder } from '@/foundation/widgets/Placeholder'
import { Spinner } from '@/foundation/widgets/Spinner'
import type { ComputerChat } from '../screen/computer-chat'

/** A task is on its way from the computer. */
export function LoadingPage({ chat }: { chat: ComputerChat }) {
  const { t } = useI18n()
  const title = useStore(chat.core.store, ({ openTitle }) => openTitle)
  return (
    <Placeholder icon={<Spinner />} title={title}>
      {t('chat.loading')}
    </Placeholder>
  )
}
