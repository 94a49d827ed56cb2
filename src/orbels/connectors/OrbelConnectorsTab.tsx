/*
 * Loads the state of an orbel's messengers and of its Paperclip connection, and shows one panel
 * per channel with a control to switch between them. The two loads are independent, so one may
 * fail or lag while the other's panel is usable. Panels get their part of the state from here and
 * hand changes back, which are merged into the loaded data; the dots in the control and the panels
 * therefore agree.
 */
import { Activity, useState } from 'react'
import type { ImConnectorsState } from '@/api/connectors/im-connectors'
import { useClient } from '@/client/ClientProvider'
import { useLoad } from '@/foundation/async/use-load'
import { useI18n } from '@/foundation/i18n/I18nProvider'
import { Banner } from '@/foundation/widgets/Banner'
import { Placeholder } from '@/foundation/widgets/Placeholder'
import { SegmentedControl } from '@/foundation/widgets/SegmentedControl'
import { failReadably, isMissing } from '../cloud-orbel-error-text'
import { useIsLate } from '../use-is-late'
import { useRefresh } from '../use-refresh'
import type { ConnectorDot } from './ConnectorState'
import { FeishuConnectorPanel } from './messengers/FeishuConnectorPanel'
import { WechatConnectorPanel } from './messengers/WechatConnectorPanel'
import { PaperclipConnectorPanel } from './paperclip/PaperclipConnectorPanel'
import './connectors.css'

/** So long they are waited for: the tab begins with them. */
const MESSENGERS_PATIENCE_MS = 2000

/** Servers that know no messengers have only Paperclip to offer. */
const NO_MESSENGERS: ImConnectorsState = {
  wechat: { enabled: false, connector: null },
  feishu: { enabled: false, connector: null, groups: [] },
}

type Channel = 'wechat' | 'feishu' | 'paperclip'

interface OrbelConnectorsTabProps {
  orbel: { id: string; name: string }
  /** How often the user has asked for the newest state. */
  refreshes: number
  onOpenSession: (sessionId: string) => void
}

/** Where else an orbel can be reached. The state of all channels is kept here, once. */
export function OrbelConnectorsTab({ orbel, refreshes, onOpenSession }: OrbelConnectorsTabProps) {
  const { t } = useI18n()
  const client = useClient()
  // Stays null until the user chooses or touches a panel, so that the tab can still pick the first
  // entry by itself.
  const [picked, setPicked] = useState<Channel | null>(null)

  // A 404 counts as a successful load without messengers, so no banner appears and Paperclip
  // stands alone. Other errors are thrown again in readable form and end up in messengers.error.
  const messengers = useLoad(orbel.id, () =>
    client.imConnectors.get(orbel.id).catch((error) => {
      if (isMissing(error)) return NO_MESSENGERS
      return failReadably(t, 'orbels.details.load_failed')(error)
    }),
  )
  const paperclip = useLoad(orbel.id, () =>
    client.getPaperclipConnector(orbel.id).catch(failReadably(t, 'orbels.details.load_failed')),
  )

  useRefresh(refreshes, messengers.reload)
  useRefresh(refreshes, paperclip.reload)

  // Just the wait for the first answer can be late. After 2000 ms the tab goes on with
  // NO_MESSENGERS, which also fills in when the load has failed and left no data.
  const isLate = useIsLate(messengers.status === 'unknown', MESSENGERS_PATIENCE_MS)
  if (messengers.status === 'unknown' && !isLate) {
    return <Placeholder>{t('orbels.details.loading')}</Placeholder>
  }
  const { wechat, feishu } = messengers.data ?? NO_MESSENGERS
  // A messenger is listed if it is offered or still has a connection that can be ended. With
  // neither, false || null gives null, which is what the filter below drops; with the operands
  // swapped, false would slip through it. Paperclip is always in, so there is at least one entry.
  const entries = [
    (wechat.enabled || wechat.connector) &&
      entry('wechat', t('im.wechat.nav'), connectorNavStatus(wechat.connector)),
    (feishu.enabled || feishu.connector) &&
      entry(
        'feishu',
        t('im.feishu.nav'),
        connectorNavStatus(
          feishu.connector,
          Boolean(feishu.connector?.ownerBound && feishu.connector.connectedAt),
        ),
      ),
    entry('paperclip', t('paperclip.nav'), paperclip.data?.connector ? 'connected' : null),
  ].filter((one) => one !== null)
  // Falls back to the first entry if nothing is picked or the picked channel is gone. An untouched
  // tab thus moves from Paperclip to WeChat when the messengers arrive.
  const shown = entries.find(({ value }) => value === picked) ?? entries[0]

  // Switching also loads the channel anew, as its state may have changed elsewhere. WeChat and
  // Feishu share one load.
  const show = (channel: Channel) => {
    setPicked(channel)
    void (channel === 'paperclip' ? paperclip : messengers).reload()
  }
  const shared = { orbel, onOpenSession, reload: messengers.reload, loadError: messengers.error }

  const panelOf = (channel: Channel) => {
    if (channel === 'paperclip') return <PaperclipConnectorPanel orbel={orbel} loaded={paperclip} />
    if (channel === 'feishu') {
      return (
        <FeishuConnectorPanel
          {...shared}
          state={feishu}
          onChange={(changes) =>
            messengers.update((all) => ({ ...all, feishu: { ...all.feishu, ...changes } }))
          }
        />
      )
    }
    return (
      <WechatConnectorPanel
        {...shared}
        state={wechat}
        onChange={(connector) =>
          messengers.update((all) => ({ ...all, wechat: { ...all.wechat, connector } }))
        }
      />
    )
  }

  // All panels stay mounted. Activity keeps the state of a hidden one, such as half-typed text,
  // but React cleans up its effects until it is shown again.
  return (
    <>
      {messengers.status === 'failed' && (
        <Banner
          tone="danger"
          action={
            <button
              type="button"
              className="m-button is-small"
              disabled={messengers.loading}
              onClick={() => void messengers.reload()}
            >
              {t('orbels.cloud.catalog_retry')}
            </button>
          }
        >
          {t('im.load_failed', { detail: messengers.error })}
        </Banner>
      )}
      {entries.length === 1 ? (
        <h2 className="m-connector-heading">{t('paperclip.title')}</h2>
      ) : (
        <SegmentedControl
          label={t('orbels.details.tab.connectors')}
          options={entries}
          value={shown?.value}
          onChange={show}
        />
      )}
      {entries.map(({ value, label }) => (
        <Activity key={value} mode={value === shown?.value ? 'visible' : 'hidden'}>
          {/* Whoever has begun with Paperclip is not taken out of it when the messengers arrive. */}
          <section
            aria-label={label}
            className="m-connector-panel"
            onFocus={() => setPicked(value)}
            onPointerDown={() => setPicked(value)}
          >
            {panelOf(value)}
          </section>
        </Activity>
      ))}
    </>
  )
}

const entry = (value: Channel, label: string, dot: ConnectorDot) => ({
  value,
  label,
  icon: dot && <span className={`m-connector-dot is-${dot}`} />,
})

/**
 * WeChat needs no more than an active status. Feishu passes a second condition: active and bound
 * to an owner but without connectedAt gives 'attention'.
 */
function connectorNavStatus(
  connector: { status: string } | null,
  isFullyConnected = true,
): ConnectorDot {
  if (!connector) return null
  return connector.status === 'active' && isFullyConnected ? 'connected' : 'attention'
}
