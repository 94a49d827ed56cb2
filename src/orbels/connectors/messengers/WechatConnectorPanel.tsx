import type { ReactNode } from 'react'
import type { ImConnectorsState, WechatConnector } from '@/api/connectors/im-connectors'
import { useClient } from '@/client/ClientProvider'
import { ask } from '@/foundation/ask'
import { useAction } from '@/foundation/async/use-action'
import { useI18n } from '@/foundation/i18n/I18nProvider'
import { imChannelLabel } from '@/foundation/i18n/im-channel'
import { useTimeFormat } from '@/foundation/time/use-time-format'
import { Banner } from '@/foundation/widgets/Banner'
import { cloudOrbelErrorText, failReadably } from '@/orbels/cloud-orbel-error-text'
import { ConnectorState } from '../ConnectorState'
import { ImCapabilitiesEditor } from './ImCapabilitiesEditor'
import { LaneSessionLink } from './LaneSessionLink'
import { useWechatLogin } from './use-wechat-login'
import { WechatSignIn } from './WechatSignIn'

/** Said as it is: the connection works, only WeChat has no news. */
const POLL_TIMED_OUT = 'Network error: request timed out.'

interface WechatConnectorPanelProps {
  orbel: { id: string; name: string }
  state: ImConnectorsState['wechat']
  onChange: (connector: WechatConnector | null) => void
  reload: () => Promise<void>
  loadError: string | null
  onOpenSession: (sessionId: string) => void
}

/** Lets the user talk with an orbel in WeChat. */
export function WechatConnectorPanel({
  orbel,
  state: { enabled, connector },
  onChange,
  reload,
  loadError,
  onOpenSession,
}: WechatConnectorPanelProps) {
  const { t } = useI18n()
  const client = useClient()
  const refresh = () => void reload()
  const action = useAction((act: () => Promise<unknown>) =>
    act().catch((error) => {
      refresh()
      return failReadably(t, 'im.wechat.err_generic')(error)
    }),
  )
  const sign = useWechatLogin(orbel.id, () => {
    action.reset()
    refresh()
  })
  const cancel = () => {
    action.reset()
    sign.cancel()
  }

  const unbind = async () => {
    if (!(await ask(t('im.wechat.unbind_confirm')))) return
    void action.run(async () => {
      await client.imConnectors.disconnect(orbel.id, 'wechat')
      onChange(null)
    })
  }
  const pollError =
    sign.pollError === null || sign.pollError === POLL_TIMED_OUT
      ? sign.pollError
      : cloudOrbelErrorText(sign.pollError, t, 'im.wechat.err_generic')
  const error = action.error ?? pollError ?? loadError

  const isExpired = connector?.status === 'expired'
  const bindButton = enabled && !sign.login && (
    <button
      type="button"
      className={`m-button ${connector && !isExpired ? '' : 'is-primary'} ${isExpired ? 'is-small' : ''}`}
      disabled={action.busy}
      onClick={() => void action.run(sign.start)}
    >
      {t(connector ? 'im.wechat.rebind' : 'im.wechat.bind')}
    </button>
  )

  return (
    <>
      <p className="m-connector-intro">{t('im.wechat.intro', { name: orbel.name })}</p>
      {!enabled && !connector && <Banner>{t('im.wechat.disabled')}</Banner>}
      {error && <Banner tone="danger">{error}</Banner>}
      {sign.login && (
        <WechatSignIn
          key={sign.login.id}
          login={sign.login}
          busy={action.busy}
          onSubmit={(digits) => void action.run(() => sign.submitDigits(digits))}
          onRetry={() => void action.run(sign.start)}
          onCancel={cancel}
        />
      )}
      {connector && (
        <>
          <WechatState
            connector={connector}
            title={`${orbel.name} · ${imChannelLabel('wechat', t)}`}
            rebind={isExpired && bindButton}
            onOpenSession={onOpenSession}
          />
          <ImCapabilitiesEditor
            orbelId={orbel.id}
            kind="wechat"
            connector={connector}
            onRefused={refresh}
            onChange={onChange}
          />
        </>
      )}
      {!sign.login && (
        <div className="m-orbel-buttons">
          {!isExpired && bindButton}
          {connector && (
            <button
              type="button"
              className="m-button is-quiet is-danger"
              disabled={action.busy}
              onClick={() => void unbind()}
            >
              {t('im.wechat.unbind')}
            </button>
          )}
        </div>
      )}
      {!sign.login && enabled && !connector && (
        <p className="m-connector-intro">{t('im.wechat.requirements')}</p>
      )}
    </>
  )
}

interface WechatStateProps {
  connector: WechatConnector
  title: string
  /** Beside the word that the sign-in has lapsed. */
  rebind: ReactNode
  onOpenSession: (sessionId: string) => void
}

function WechatState({ connector, title, rebind, onOpenSession }: WechatStateProps) {
  const { t } = useI18n()
  const format = useTimeFormat()
  const { status, pausedUntil, botHint, lastError, lastErrorAt, sessionId } = connector
  const isExpired = status === 'expired'
  const state = isExpired
    ? t('im.wechat.state_expired')
    : pausedUntil
      ? t('im.wechat.state_paused', { time: format.dateTime(pausedUntil) })
      : t('im.wechat.state_active')
  const times = {
    inbound: format.dateTime(connector.lastInboundAt),
    outbound: format.dateTime(connector.lastOutboundAt),
  }
  const errorAt = lastErrorAt ? format.dateTime(lastErrorAt) : ''
  return (
    <section className="m-connector-card">
      <ConnectorState
        dot={isExpired || pausedUntil ? 'attention' : 'connected'}
        title={state}
        about={botHint && t('im.wechat.bot', { hint: botHint })}
      >
        <p>{t('im.wechat.activity', times)}</p>
      </ConnectorState>
      {isExpired && (
        <Banner tone="warning" action={rebind}>
          {t('im.wechat.expired_notice')}
        </Banner>
      )}
      {lastError && (
        <Banner tone="warning">
          {t('im.wechat.last_error', { time: errorAt, error: lastError })}
        </Banner>
      )}
      {sessionId && (
        <LaneSessionLink
          sessionId={sessionId}
          kind="wechat"
          title={title}
          label={t('im.wechat.open_lane')}
          onOpenSession={onOpenSession}
        />
      )}
      <p className="m-field-hint">{t('im.wechat.owner_hint')}</p>
    </section>
  )
}
