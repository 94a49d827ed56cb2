import { useEffect, useState } from 'react'
import type {
  PaperclipConnector,
  PaperclipEvent,
  PaperclipToken,
} from '@/api/connectors/paperclip-connector'
import { useClient } from '@/client/ClientProvider'
import { ask } from '@/foundation/ask'
import { takeTurns } from '@/foundation/async/take-turns'
import { useAction } from '@/foundation/async/use-action'
import type { Loaded } from '@/foundation/async/use-load'
import { useI18n } from '@/foundation/i18n/I18nProvider'
import { Banner } from '@/foundation/widgets/Banner'
import { Placeholder } from '@/foundation/widgets/Placeholder'
import { failReadably } from '@/orbels/cloud-orbel-error-text'
import { LoadFailure } from '@/orbels/LoadFailure'
import { PaperclipActivePanel } from './PaperclipActivePanel'
import { PaperclipJoinPending } from './PaperclipJoinPending'
import { PaperclipProvisionPending } from './PaperclipProvisionPending'
import { PaperclipSetup } from './PaperclipSetup'
import { PaperclipWebhookCard } from './PaperclipWebhookCard'
import type { PaperclipWork } from './paperclip-work'
import './paperclip.css'

interface PaperclipConnectorPanelProps {
  orbel: { id: string; name: string }
  loaded: Loaded<{ connector: PaperclipConnector | null; events: PaperclipEvent[] }>
}

/** Lets an orbel work in the user's own Paperclip, as one of its agents. */
export function PaperclipConnectorPanel({ orbel, loaded }: PaperclipConnectorPanelProps) {
  const { t } = useI18n()
  const client = useClient()
  const { data, status, loading, reload, update } = loaded
  const action = useAction((act: () => Promise<unknown>) =>
    act().catch(failReadably(t, 'paperclip.err_generic')),
  )

  // What failed on the way there is past by then.
  const { reset } = action
  const isActive = data?.connector?.status === 'active'
  useEffect(() => {
    if (isActive) reset()
  }, [isActive, reset])

  const [inTurn] = useState(() => takeTurns(1))
  // Shown only once, so it stays until the user is done with it, whatever is loaded meanwhile.
  const [issued, setIssued] = useState<PaperclipToken | null>(null)

  if (status === 'unknown') return <Placeholder>{t('orbels.details.loading')}</Placeholder>
  if (status === 'failed') {
    return <LoadFailure error={loaded.error} retrying={loading} onRetry={() => void reload()} />
  }

  const run: PaperclipWork['run'] = async (act) => {
    const isDone = await inTurn(() => action.run(act))
    // What was refused may have been changed on another device.
    if (!isDone) void reload()
    return isDone
  }
  const show: PaperclipWork['show'] = (changed) => {
    update((all) => ({ ...all, connector: changed }))
    return reload()
  }
  const work: PaperclipWork = { orbel, busy: action.busy, run, reload, show }
  const { connector, events } = data
  const remove = async () => {
    if (!(await ask(t('paperclip.remove_confirm')))) return
    if (await run(() => client.deletePaperclipConnector(orbel.id))) await show(null)
  }
  if (issued) {
    return (
      <PaperclipWebhookCard
        message={t('paperclip.manual.issued')}
        webhookUrl={issued.connector.webhookUrl ?? ''}
        token={issued.inboundToken}
        onDone={() => void show(issued.connector).then(() => setIssued(null))}
      />
    )
  }
  const error = action.error ?? loaded.error
  return (
    <>
      <p className="m-connector-intro">{t('paperclip.intro')}</p>
      {error && <Banner tone="danger">{error}</Banner>}
      {!connector && <PaperclipSetup work={work} onIssued={setIssued} />}
      {connector?.status === 'pending' && (
        <PaperclipProvisionPending work={work} connector={connector} />
      )}
      {connector?.status === 'joining' && (
        <PaperclipJoinPending work={work} connector={connector} />
      )}
      {connector?.status === 'active' && (
        <PaperclipActivePanel
          work={work}
          connector={connector}
          events={events}
          onRemove={() => void remove()}
        />
      )}
      {connector && !['pending', 'joining', 'active'].includes(connector.status) && (
        <>
          <Banner tone="warning">
            {t('paperclip.status_unknown', { status: connector.status })}
          </Banner>
          <div className="m-orbel-buttons">
            <button
              type="button"
              className="m-button is-danger"
              disabled={action.busy}
              onClick={() => void remove()}
            >
              {t('paperclip.remove')}
            </button>
          </div>
        </>
      )}
    </>
  )
}
