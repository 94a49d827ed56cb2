/*
 * Asks the client how a join request stands and shows a waiting card until an answer settles it.
 * While the answer is 'pending' the polling goes on. A rejected or expired request ends it and
 * leaves a card with a close button. With a status of another kind the connection is loaded anew
 * through `work`, so that the panel can put another view here.
 */
import type { PaperclipConnector } from '@/api/connectors/paperclip-connector'
import { useClient } from '@/client/ClientProvider'
import { ask } from '@/foundation/ask'
import { useLoad } from '@/foundation/async/use-load'
import { usePolling } from '@/foundation/async/use-polling'
import { useI18n } from '@/foundation/i18n/I18nProvider'
import { useTimeFormat } from '@/foundation/time/use-time-format'
import { Banner } from '@/foundation/widgets/Banner'
import { Spinner } from '@/foundation/widgets/Spinner'
import { failReadably } from '@/orbels/cloud-orbel-error-text'
import type { PaperclipWork } from './paperclip-work'

const PAPERCLIP_JOIN_POLL_MS = 4000

interface PaperclipJoinPendingProps {
  work: PaperclipWork
  connector: PaperclipConnector
}

/**
 * Takes undefined too, because `data` has no value before the first answer; that counts as no
 * refusal.
 */
const isRefusal = (status: string | undefined) => status === 'rejected' || status === 'expired'

/** Waits until somebody in Paperclip lets the orbel in, or does not. */
export function PaperclipJoinPending({ work, connector }: PaperclipJoinPendingProps) {
  const { t } = useI18n()
  const client = useClient()
  const format = useTimeFormat()
  const { orbel, busy, run, show } = work
  const { data, error, reload } = useLoad(connector.id, async () => {
    const { status } = await client
      .pollPaperclipJoin(orbel.id)
      .catch(failReadably(t, 'paperclip.err_generic'))
    // The connection has moved on: another view shows it, as soon as it can be loaded.
    if (status !== 'pending' && !isRefusal(status)) await work.reload()
    // Returned after the reload above has been awaited, so a settled status reaches `data` no
    // sooner than the panel has tried to load the connection.
    return status
  })
  // Keeps the status itself, not a flag, since it is also the end of the text key: 'expired' leads
  // to `paperclip.join.expired`.
  const refusal = isRefusal(data) ? data : null
  // For 'pending' `refusal` is null and the interval stays 4000 ms; for 'rejected' it is set and
  // the interval becomes null.
  usePolling(reload, refusal ? null : PAPERCLIP_JOIN_POLL_MS)

  // This early return has to stay below the hooks, which React needs to be called in the same
  // order at each render.
  if (refusal) {
    return (
      <section className="m-connector-card">
        <p>{t(`paperclip.join.${refusal}`)}</p>
        <div className="m-orbel-buttons">
          <button type="button" className="m-button" onClick={() => void work.reload()}>
            {t('common.close')}
          </button>
        </div>
      </section>
    )
  }
  // `show(null)` empties the view only if `run` reports success. After a failed cancel the card
  // stays as it is.
  const cancel = async () => {
    if (!(await ask(t('paperclip.join.cancel_confirm')))) return
    if (await run(() => client.cancelPaperclipJoin(orbel.id))) await show(null)
  }
  // An empty company name falls back to the id, and a missing id to an empty text. `lastError`
  // comes with the connection, while `error` above comes from polling, so both banners can show
  // together.
  const { companyName, companyId = '', agentName: name = '', join, lastError } = connector
  return (
    <section className="m-connector-card">
      <p className="m-connector-waiting">
        <Spinner />
        {t('paperclip.join.pending', { company: companyName || companyId, name })}
      </p>
      <p className="m-field-hint">
        {t('paperclip.join.pending_hint', { time: format.dateTime(join?.expiresAt) })}
      </p>
      {lastError && <Banner tone="warning">{lastError}</Banner>}
      {error && <Banner tone="danger">{error}</Banner>}
      <div className="m-orbel-buttons">
        <button type="button" className="m-button" disabled={busy} onClick={() => void cancel()}>
          {t('common.cancel')}
        </button>
      </div>
    </section>
  )
}
