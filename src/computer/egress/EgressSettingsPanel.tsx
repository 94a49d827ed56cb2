import { useEffect } from 'react'
import type { EgressDevice, EgressOverview } from '@/api/account/browser-egress-service'
import { useClient } from '@/client/ClientProvider'
import { ask } from '@/foundation/ask'
import { useLoad } from '@/foundation/async/use-load'
import { usePolling } from '@/foundation/async/use-polling'
import { useSavedChanges } from '@/foundation/async/use-saved-changes'
import { useI18n } from '@/foundation/i18n/I18nProvider'
import type { Translate } from '@/foundation/i18n/translate'
import { ReadableError } from '@/foundation/network/failure-text'
import { Banner } from '@/foundation/widgets/Banner'
import { Choice } from '@/foundation/widgets/Choice'
import { Placeholder } from '@/foundation/widgets/Placeholder'
import { Row } from '@/foundation/widgets/Row'
import { Section } from '@/foundation/widgets/Section'
import { egressExitLabel, egressLoadErrorText, egressStatusLine } from './egress-texts'

const REFRESH_MS = 15_000

type Routing = Pick<EgressOverview, 'route' | 'failPolicy'>

/** Whether the browser of the cloud computer goes online through a computer of the user. */
export function EgressSettingsPanel() {
  const { t } = useI18n()
  const client = useClient()

  async function overviewOf(answer: ReturnType<typeof client.getBrowserEgress>, task?: 'save') {
    const told = await answer
    if (told.ok) return told.overview
    throw new ReadableError(egressLoadErrorText(told.error, t, task))
  }

  const { data, error, reload, setData } = useLoad('egress', () =>
    overviewOf(client.getBrowserEgress()),
  )
  usePolling(reload, REFRESH_MS)
  useEffect(() => client.onAuthStateChanged(() => void reload()), [client, reload])

  const stored: Routing = { route: 'default', failPolicy: 'default', ...data }
  const changes = useSavedChanges(stored, async ({ route, failPolicy }) => {
    if (route) {
      // Shown before the next call: if that fails, the browser goes this way all the same.
      setData(await overviewOf(client.setBrowserEgressRoute(route), 'save'))
      if (route === 'device' && stored.route !== 'device') failPolicy = 'default'
    }
    if (failPolicy) setData(await overviewOf(client.setBrowserEgressFailPolicy(failPolicy), 'save'))
  })

  const problem = changes.error ?? error
  if (!data) return <Placeholder>{problem ?? '…'}</Placeholder>
  if (!data.available) {
    const { reason } = data
    return reason && <Placeholder>{t('settings.desktop.unavailable', { reason })}</Placeholder>
  }

  const { route, failPolicy } = changes.shown
  const isThroughDevice = route === 'device'
  const toggle = async () => {
    if (!isThroughDevice && !(await ask(t('settings.desktop.device_confirm')))) return
    await changes.change({ route: isThroughDevice ? 'default' : 'device' })
  }
  return (
    <>
      {problem && <Banner tone="danger">{problem}</Banner>}
      <Section title={t('settings.desktop.egress_title')} note={t('settings.desktop.egress_lede')}>
        <Row
          title={t('settings.desktop.route_device')}
          detail={
            isThroughDevice
              ? t('settings.desktop.route_on_hint')
              : t('settings.desktop.route_off_hint', {
                  exit: egressExitLabel(t, data.platformDefault),
                })
          }
          checked={isThroughDevice}
          disabled={changes.busy}
          onClick={() => void toggle()}
        />
        {isThroughDevice && (
          <Choice
            label={t('settings.desktop.fail_policy')}
            value={failPolicy}
            disabled={changes.busy}
            options={[
              { value: 'default', label: t('settings.desktop.fail_default') },
              { value: 'wait', label: t('settings.desktop.fail_wait') },
            ]}
            onChange={(value) =>
              void changes.change({ failPolicy: value as EgressOverview['failPolicy'] })
            }
          />
        )}
        {isThroughDevice && data.route === 'device' && (
          <div className="m-row" role="status">
            {egressStatusLine(t, data)}
          </div>
        )}
      </Section>
      <Section title={t('settings.desktop.devices')} note={t('settings.desktop.devices_hint')}>
        {data.devices.length === 0 && <Row title={t('settings.desktop.no_devices')} />}
        {data.devices.map((device) => (
          <Row
            key={device.deviceId}
            title={
              device.current ? `${device.name} (${t('settings.desktop.this_device')})` : device.name
            }
            value={deviceState(t, device, data)}
          />
        ))}
      </Section>
    </>
  )
}

function deviceState(t: Translate, { active, enabled }: EgressDevice, { status }: EgressOverview) {
  if (active && status.deviceConnected) return t('settings.desktop.device_forwarding')
  return t(enabled ? 'settings.desktop.device_on' : 'settings.desktop.device_off')
}
