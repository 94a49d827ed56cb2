import { IconButton } from '@/foundation/widgets/IconButton'
import { IconChevronLeft, IconDots, IconRefresh } from '@/foundation/widgets/icons'
import { MenuButton } from '@/foundation/widgets/MenuButton'
import type { MiniprogShortcut, MiniprogShortcutsApi } from '../links/shortcut-list'
import { shortcutMenuItems } from '../links/shortcut-menu'
import type { MiniprogTranslate } from '../texts/use-miniprog-t'

interface RunnerHeaderProps {
  title: string
  version?: string
  app: MiniprogShortcut
  onBack?: () => void
  onReload: () => void
  shortcuts?: MiniprogShortcutsApi
  onToast: (text: string) => void
  t: MiniprogTranslate
}

export function RunnerHeader({
  title,
  version,
  app,
  onBack,
  onReload,
  shortcuts,
  onToast,
  t,
}: RunnerHeaderProps) {
  return (
    <header className="m-runner-header">
      {onBack && (
        <IconButton label={t('miniprog.back')} onClick={onBack}>
          <IconChevronLeft size={22} />
        </IconButton>
      )}
      <h1 className="m-runner-title">
        <span>{title}</span>
        {version && <small>v{version}</small>}
      </h1>
      <IconButton label={t('miniprog.reload')} onClick={onReload}>
        <IconRefresh size={20} />
      </IconButton>
      {shortcuts && (
        <MenuButton
          label={t('miniprog.shortcut.more')}
          items={shortcutMenuItems(app, shortcuts, onToast, t)}
        >
          <IconDots size={20} />
        </MenuButton>
      )}
    </header>
  )
}
