import { useI18n } from '@/foundation/i18n/I18nProvider'
import { IconArchive, IconChatBubble, IconPlus } from '@/foundation/widgets/icons'
import { Placeholder } from '@/foundation/widgets/Placeholder'

export function EmptyTaskList({
  archived,
  onNewChat,
}: {
  archived: boolean
  onNewChat: () => void
}) {
  const { t } = useI18n()
  if (archived) {
    return (
      <Placeholder icon={<IconArchive size={24} />} title={t('chat.archived_empty_title')}>
        {t('chat.archived_empty_body')}
      </Placeholder>
    )
  }
  return (
    <Placeholder
      icon={<IconChatBubble size={24} />}
      title={t('chat.tasks.empty_title')}
      action={
        <button type="button" className="m-button is-primary" onClick={onNewChat}>
          <IconPlus />
          {t('chat.new')}
        </button>
      }
    >
      {t('chat.tasks.empty_local')}
    </Placeholder>
  )
}
