import { useI18n } from '@/foundation/i18n/I18nProvider'
import { useStore } from '@/foundation/state/store'
import { IconLock, IconMonitor } from '@/foundation/widgets/icons'
import { Placeholder } from '@/foundation/widgets/Placeholder'
import { Row } from '@/foundation/widgets/Row'
import { Section } from '@/foundation/widgets/Section'
import { Spinner } from '@/foundation/widgets/Spinner'
import { ComputerMark } from '../ComputerMark'
import { COMPUTER_TEXTS } from '../computer-texts'
import type { ComputerChat } from '../screen/computer-chat'
import { computerErrorText } from '../session/failure-texts'
import './catalog.css'

interface ComputerPickerPageProps {
  chat: ComputerChat
  accountLabel: string
}

/** Which computer? Or how to make one reachable. */
export function ComputerPickerPage({ chat, accountLabel }: ComputerPickerPageProps) {
  const { t } = useI18n()
  const { store } = chat.core
  const hosts = useStore(store, (state) => state.hosts)
  const knowsComputers = useStore(store, (state) => state.knowsComputers)
  const chosenComputerId = useStore(store, (state) => state.chosenComputerId)
  const errorText = useStore(store, (state) => state.errorText)

  if (hosts.length > 0) {
    return (
      <div className="m-page">
        {errorText && (
          <p role="alert" className="m-computer-error">
            {computerErrorText(errorText)}
          </p>
        )}
        <Section title={t('chat.source.pick_host')}>
          {hosts.map(({ deviceId, deviceName, usedSlots, access }) => (
            <Row
              key={deviceId}
              icon={deviceId === chosenComputerId ? <Spinner /> : <ComputerMark />}
              title={deviceName}
              detail={t('chat.source.host_preview')}
              value={t(usedSlots > 0 ? 'chat.source.busy' : 'chat.source.online')}
              end={
                access?.passwordRequired && (
                  <IconLock size={18} role="img" aria-label={COMPUTER_TEXTS.passwordNeeded} />
                )
              }
              onClick={() => void chat.bindHost(deviceId)}
            />
          ))}
        </Section>
      </div>
    )
  }
  // Also between two tries: the page must not change with each of them.
  if (!knowsComputers && !errorText) {
    return (
      <Placeholder
        icon={<Spinner />}
        title={t('chat.source.connecting')}
        action={
          <button type="button" className="m-button" onClick={chat.giveUp}>
            {t('common.cancel')}
          </button>
        }
      >
        {t('chat.source.connecting_hint')}
      </Placeholder>
    )
  }
  if (errorText) {
    return (
      <Placeholder
        icon={<IconMonitor size={26} />}
        title={t('chat.source.computer_blocked_title')}
        action={
          <button type="button" className="m-button" onClick={chat.connectAgain}>
            {t('chat.network_error.retry')}
          </button>
        }
      >
        {computerErrorText(errorText)}
      </Placeholder>
    )
  }
  return (
    <div className="m-placeholder">
      <span className="m-placeholder-icon">
        <IconMonitor size={26} />
      </span>
      <p className="m-placeholder-title">{t('chat.source.computer_empty_title')}</p>
      <ol className="m-computer-steps">
        <li>
          {accountLabel
            ? t('chat.source.computer_empty_login_named', { account: accountLabel })
            : t('chat.source.computer_empty_login')}
        </li>
        <li>{t('chat.source.computer_empty_remote')}</li>
      </ol>
    </div>
  )
}
