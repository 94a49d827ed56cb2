import { type KeyboardEvent, useState } from 'react'
import { ComputerMark } from '@/computer/ComputerMark'
import { useI18n } from '@/foundation/i18n/I18nProvider'
import { useBackHandler } from '@/foundation/layout/back-handlers'
import { IconButton } from '@/foundation/widgets/IconButton'
import { IconChevronDown, IconLock } from '@/foundation/widgets/icons'
import type { ChatSource } from '../navigation/navigation'
import type { ComputerSource } from '../navigation/use-computer-source'

interface ChatSourceTabsProps {
  source: ChatSource
  computer: ComputerSource
}

/** The chats of this phone or those with the user's computer. */
export function ChatSourceTabs({ source, computer }: ChatSourceTabsProps) {
  const { t } = useI18n()
  const [choosing, setChoosing] = useState(false)
  const { hosts = [], hostName, linkTone = 'offline', boundDeviceId, status } = computer.ui
  const isComputer = source === 'computer'
  useBackHandler(choosing ? () => setChoosing(false) : undefined)
  const isConnecting = isComputer && status === 'connecting' && !boundDeviceId

  const closeOnEscape = ({ key }: KeyboardEvent) => key === 'Escape' && setChoosing(false)
  const choose = (act: () => void) => () => {
    setChoosing(false)
    act()
  }

  return (
    <div className="m-source-tabs">
      <div role="tablist" aria-label={t('chat.source.pick')}>
        <button
          type="button"
          role="tab"
          aria-selected={!isComputer}
          className="m-source-tab"
          onClick={choose(computer.switchToLocal)}
        >
          {t('chat.source.local')}
        </button>
        <button
          type="button"
          role="tab"
          aria-selected={isComputer}
          className="m-source-tab"
          onClick={choose(computer.switchToComputer)}
        >
          {isComputer && <ComputerMark tone={linkTone} />}
          <span>
            {isConnecting
              ? t('chat.source.connecting')
              : (isComputer && hostName) || t('chat.source.computer')}
          </span>
        </button>
      </div>

      {isComputer && hosts.length > 0 && (
        <IconButton
          label={t('chat.source.switch_host')}
          aria-expanded={choosing}
          onClick={() => setChoosing(!choosing)}
          onKeyDown={closeOnEscape}
        >
          <IconChevronDown />
        </IconButton>
      )}
      {choosing && (
        <>
          <button
            type="button"
            tabIndex={-1}
            aria-hidden="true"
            className="m-source-backdrop"
            onClick={() => setChoosing(false)}
          />
          <div role="menu" className="m-menu m-source-menu" onKeyDown={closeOnEscape}>
            {hosts.map(({ deviceId, deviceName, usedSlots, access }) => (
              <button
                key={deviceId}
                type="button"
                role="menuitem"
                className="m-menu-item"
                onClick={choose(() => computer.bindHost(deviceId))}
              >
                <ComputerMark tone={deviceId === boundDeviceId ? linkTone : 'offline'} />
                <span className="m-source-host">{deviceName}</span>
                {access?.passwordRequired && <IconLock aria-label="需要访问密码" />}
                <span className="m-source-host-state">
                  {t(usedSlots > 0 ? 'chat.source.busy' : 'chat.source.online')}
                </span>
              </button>
            ))}
          </div>
        </>
      )}
    </div>
  )
}
