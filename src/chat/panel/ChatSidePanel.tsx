import { useRef, useState } from 'react'
import { useI18n } from '@/foundation/i18n/I18nProvider'
import { IconButton } from '@/foundation/widgets/IconButton'
import { IconClose } from '@/foundation/widgets/icons'
import type { ChatScreen } from '../screen/chat-screen'
import { PanelContent, type PanelOpeners } from './PanelContent'
import './panel.css'
import { useCoveringPanel } from './use-covering-panel'

interface ChatSidePanelProps extends PanelOpeners {
  screen: ChatScreen
}

/** Who works in the open chat and what it produced: over the conversation, or docked beside it. */
export function ChatSidePanel({ screen, ...openers }: ChatSidePanelProps) {
  const { t } = useI18n()
  const { panel, shell } = screen
  const { isOpen, close } = panel
  const aside = useRef<HTMLElement>(null)
  useCoveringPanel(aside, isOpen && !shell.beside, close)
  // Drawn until it has slid away; a closed panel follows nothing.
  const [isDrawn, setIsDrawn] = useState(isOpen)
  if (isOpen && !isDrawn) setIsDrawn(true)

  return (
    <>
      {!shell.beside && (
        <button
          type="button"
          className={`m-panel-backdrop ${isOpen ? 'is-open' : ''}`}
          data-swipe-owner="panel"
          tabIndex={-1}
          aria-hidden="true"
          onClick={close}
        />
      )}
      <aside
        ref={aside}
        tabIndex={-1}
        className={`m-chat-panel ${shell.beside ? 'is-docked' : ''} ${isOpen ? 'is-open' : ''}`}
        data-swipe-owner="panel"
        aria-label={t('mobile.chat_panel.title')}
        inert={!isOpen}
        onTransitionEnd={({ target, currentTarget }) => {
          if (target === currentTarget && !isOpen) setIsDrawn(false)
        }}
      >
        <header className="m-chat-panel-header">
          <h2>{t('mobile.chat_panel.title')}</h2>
          <IconButton label={t('common.close')} onClick={close}>
            <IconClose size={20} />
          </IconButton>
        </header>
        {isDrawn && <PanelContent screen={screen} {...openers} />}
      </aside>
    </>
  )
}
