/*
 * Takes the user from entering the credentials of a Feishu app, through proving ownership with a
 * code, to a working bot with its capabilities and groups. The connector belongs to the parent:
 * requests go through one action, and their answers are handed up with onChange, from where they
 * come back as state. Which parts are visible follows from enabled, the connector and whether the
 * user is editing. While a step in Feishu is outstanding, the panel polls, since that step happens
 * outside the app.
 */
import { useEffect, useState } from 'react'
import type { FeishuConnector, ImConnectorsState } from '@/api/connectors/im-connectors'
import { useClient } from '@/client/ClientProvider'
import { ask } from '@/foundation/ask'
import { useAction } from '@/foundation/async/use-action'
import { usePolling } from '@/foundation/async/use-polling'
import { useI18n } from '@/foundation/i18n/I18nProvider'
import { imChannelLabel } from '@/foundation/i18n/im-channel'
import { useTimeFormat } from '@/foundation/time/use-time-format'
import { Banner } from '@/foundation/widgets/Banner'
import { failReadably } from '@/orbels/cloud-orbel-error-text'
import { ConnectorState } from '../ConnectorState'
import { FeishuCredentialsForm } from './FeishuCredentialsForm'
import { FeishuGroupsList } from './FeishuGroupsList'
import { ImCapabilitiesEditor } from './ImCapabilitiesEditor'
import { LaneSessionLink } from './LaneSessionLink'

/** While something in Feishu is still to be done, the panel looks whether it has been. */
const FEISHU_POLL_MS = 5000

interface FeishuConnectorPanelProps {
  orbel: { id: string; name: string }
  state: ImConnectorsState['feishu']
  /**
   * Takes just the fields that changed; the parent merges them into its Feishu state.
   */
  onChange: (changes: Partial<ImConnectorsState['feishu']>) => void
  reload: () => Promise<void>
  loadError: string | null
  onOpenSession: (sessionId: string) => void
}

/** Lets the user talk with an orbel in Feishu, through a bot of their own. */
export function FeishuConnectorPanel({
  orbel,
  state: { enabled, connector, groups },
  onChange,
  reload,
  loadError,
  onOpenSession,
}: FeishuConnectorPanelProps) {
  const { t } = useI18n()
  const { imConnectors } = useClient()
  const [wantsToEdit, setIsEditing] = useState(false)
  // If the server stops offering Feishu, an open edit form closes, although the wish to edit is
  // kept.
  const isEditing = enabled && wantsToEdit
  const refresh = () => void reload()
  // A failed request may still have reached the server, or the state here may be outdated, so the
  // panel loads it again. The error is then thrown on in readable form for the action to keep;
  // swallowing it would make the failure look like a success.
  const action = useAction((act: () => Promise<unknown>) =>
    act().catch((error) => {
      refresh()
      return failReadably(t, 'im.feishu.err_generic')(error)
    }),
  )
  const isActive = connector?.status === 'active'
  // Both are needed: an owner who has sent the code and a connection that has come about. One
  // without the other leaves the panel polling.
  const isComplete = Boolean(connector?.ownerBound && connector.connectedAt)
  // What failed on the way there is past by then.
  const { reset } = action
  // Polling can complete the connection after a request has failed, and without this the old error
  // would stay above a working bot.
  useEffect(() => {
    if (isComplete) reset()
  }, [isComplete, reset])
  // The first group shows up as soon as somebody speaks to the bot there.
  const awaitsGroup = connector?.capabilities.groups === true && groups.length === 0
  // Null means no polling. An active, complete connection with groups allowed but none known is
  // checked each 5000 ms; when the first group arrives, awaitsGroup turns false and the polling
  // ends. An expired connection is not polled, as it needs new credentials.
  usePolling(reload, isActive && (!isComplete || awaitsGroup) ? FEISHU_POLL_MS : null)

  // The form closes only after the new connector has arrived. A failure skips both lines, so the
  // form stays open with what was typed, and the result of run tells the form which case it was.
  const connect = (appId: string, appSecret: string) =>
    action.run(async () => {
      onChange({ connector: await imConnectors.connectFeishu(orbel.id, appId, appSecret) })
      setIsEditing(false)
    })
  const renewDigits = () =>
    action.run(async () =>
      onChange({ connector: await imConnectors.renewFeishuBindCode(orbel.id) }),
    )
  // Nothing is sent unless the user agrees. The groups are cleared together with the connector
  // because they belong to the bot that was just disconnected.
  const unbind = async () => {
    if (!(await ask(t('im.feishu.unbind_confirm')))) return
    void action.run(async () => {
      await imConnectors.disconnect(orbel.id, 'feishu')
      onChange({ connector: null, groups: [] })
    })
  }

  // A failed action takes precedence over a failed load, as it answers what the user has just
  // done.
  const error = action.error ?? loadError
  // Without a connector, or with an expired one, the form is the way forward and has no Cancel.
  // Its key below changes with isEditing, so it starts with fresh fields when editing begins or
  // ends. If Feishu is not offered, there is no form, yet an existing connection can still be
  // disconnected.
  const needsForm = enabled && (!connector || connector.status === 'expired' || isEditing)
  const button = { type: 'button', className: 'm-button', disabled: action.busy } as const
  return (
    <>
      <p className="m-connector-intro">{t('im.feishu.intro', { name: orbel.name })}</p>
      {!enabled && !connector && <Banner>{t('im.feishu.disabled')}</Banner>}
      {error && <Banner tone="danger">{error}</Banner>}
      {connector && (
        <FeishuState
          connector={connector}
          title={`${orbel.name} · ${imChannelLabel('feishu', t)}`}
          onOpenSession={onOpenSession}
        />
      )}
      {needsForm && (
        <FeishuCredentialsForm
          key={String(isEditing)}
          connector={connector}
          busy={action.busy}
          onSubmit={connect}
          onCancel={isEditing ? () => setIsEditing(false) : undefined}
        />
      )}
      {connector && (
        <>
          <ImCapabilitiesEditor
            orbelId={orbel.id}
            kind="feishu"
            connector={connector}
            onRefused={refresh}
            onChange={(changed) => onChange({ connector: changed })}
          />
          {connector.capabilities.groups && (
            <FeishuGroupsList
              orbel={orbel}
              groups={groups}
              onRefused={refresh}
              onChange={(changed) => onChange({ groups: changed })}
              onOpenSession={onOpenSession}
            />
          )}
        </>
      )}
      {connector && !isEditing && (
        <div className="m-orbel-buttons">
          {!needsForm && (
            <>
              {(connector.ownerBound || !connector.bindCode) && (
                <button {...button} onClick={() => void renewDigits()}>
                  {t(connector.ownerBound ? 'im.feishu.change_owner' : 'im.feishu.new_bind_code')}
                </button>
              )}
              {enabled && (
                <button {...button} onClick={() => setIsEditing(true)}>
                  {t('im.feishu.edit_credentials')}
                </button>
              )}
            </>
          )}
          <button {...button} className="m-button is-quiet is-danger" onClick={() => void unbind()}>
            {t('im.feishu.unbind')}
          </button>
        </div>
      )}
    </>
  )
}

interface FeishuStateProps {
  connector: FeishuConnector
  title: string
  onOpenSession: (sessionId: string) => void
}

/**
 * Shows how the connection is doing and what the user has to do next. While it is active, the hint
 * for the long connection and the owner's code can appear side by side, since either step may be
 * done first.
 */
function FeishuState({ connector, title, onOpenSession }: FeishuStateProps) {
  const { t } = useI18n()
  const format = useTimeFormat()
  const { status, connectedAt, ownerBound, lastError, lastErrorAt, sessionId } = connector
  // Expired wins even if connectedAt is still set. Otherwise a missing connectedAt gives
  // 'connecting', so 'connected' says nothing about the owner yet; the dot below checks ownerBound
  // as well.
  const state = status === 'expired' ? 'expired' : connectedAt ? 'connected' : 'connecting'
  const isActive = status === 'active'
  const errorAt = lastErrorAt ? format.dateTime(lastErrorAt) : ''
  const times = {
    inbound: format.dateTime(connector.lastInboundAt),
    outbound: format.dateTime(connector.lastOutboundAt),
  }
  const { botName = '', appId = '' } = connector
  return (
    <section className="m-connector-card">
      <ConnectorState
        dot={state === 'connected' && ownerBound ? 'connected' : 'attention'}
        title={t(`im.feishu.state_${state}`)}
        about={t('im.feishu.bot', { name: botName, appId })}
      >
        {ownerBound && <p>{t('im.feishu.activity', times)}</p>}
      </ConnectorState>
      {isActive && !connectedAt && <Banner>{t('im.feishu.setup_long_connection')}</Banner>}
      {isActive && !ownerBound && <OwnerDigits connector={connector} />}
      {lastError && (
        <Banner tone="warning">
          {t('im.feishu.last_error', { time: errorAt, error: lastError })}
        </Banner>
      )}
      {sessionId && (
        <LaneSessionLink
          sessionId={sessionId}
          kind="feishu"
          title={title}
          label={t('im.feishu.open_lane')}
          onOpenSession={onOpenSession}
        />
      )}
      <p className="m-field-hint">{t('im.feishu.owner_hint')}</p>
    </section>
  )
}

/** By sending them to the bot, the user shows to be its owner. */
function OwnerDigits({ connector }: { connector: FeishuConnector }) {
  const { t } = useI18n()
  const format = useTimeFormat()
  // Without a code, just the notice is shown. The button for a new code is in the panel, which
  // offers it in this same case.
  const { bindCode, bindCodeExpiresAt, botName = '' } = connector
  if (!bindCode) return <Banner tone="warning">{t('im.feishu.bind_code_expired')}</Banner>
  return (
    <div className="m-feishu-digits">
      <p>{t('im.feishu.bind_steps', { name: botName })}</p>
      <code>{bindCode}</code>
      {bindCodeExpiresAt && (
        <small>{t('im.feishu.bind_expires', { time: format.dateTime(bindCodeExpiresAt) })}</small>
      )}
    </div>
  )
}
