/*
 * Polls until a provision request is approved, then swaps the waiting notice for a form that picks
 * a company and names the agent. The answer to the poll carries the companies, and whether there
 * is a list decides both what is shown and whether polling goes on. Sending the form completes the
 * provision and hands the resulting connection to `work.show`. A status that is neither pending
 * nor approved makes the panel load the connection again.
 */
import { useState } from 'react'
import type { PaperclipConnector } from '@/api/connectors/paperclip-connector'
import { useClient } from '@/client/ClientProvider'
import { useLoad } from '@/foundation/async/use-load'
import { usePolling } from '@/foundation/async/use-polling'
import { useI18n } from '@/foundation/i18n/I18nProvider'
import { Banner } from '@/foundation/widgets/Banner'
import { Spinner } from '@/foundation/widgets/Spinner'
import { TextField } from '@/foundation/widgets/TextField'
import { failReadably } from '@/orbels/cloud-orbel-error-text'
import type { PaperclipWork } from './paperclip-work'

const PAPERCLIP_PROVISION_POLL_MS = 3000

interface PaperclipProvisionPendingProps {
  work: PaperclipWork
  connector: PaperclipConnector
}

/** Waits for the approval in Paperclip, then asks for which company the orbel is to work. */
export function PaperclipProvisionPending({ work, connector }: PaperclipProvisionPendingProps) {
  const { t } = useI18n()
  const client = useClient()
  const { orbel, busy, run, show } = work
  // 'approved' is left out of the reload below because this view still has work to do then: the
  // user has yet to choose a company.
  const { data, error, reload } = useLoad(connector.id, async () => {
    const answer = await client
      .pollPaperclipProvision(orbel.id)
      .catch(failReadably(t, 'paperclip.err_generic'))
    // The connection has moved on: another view shows it, as soon as it can be loaded.
    if (!['pending', 'approved'].includes(answer.status)) await work.reload()
    return answer
  })
  // Null means "not approved yet", which differs from an empty list, "approved, but without a
  // company". The markup below relies on that difference to choose between notice, message and
  // form.
  const companies = data?.status === 'approved' ? data.companies : null
  // An empty list is truthy, so polling ends with the approval even if no company came with it.
  // Pending gives null and keeps the 3000 ms.
  usePolling(reload, companies ? null : PAPERCLIP_PROVISION_POLL_MS)

  // Cancels without asking first. The view is emptied only when `run` resolves to true, so a
  // failure leaves the request on screen.
  const cancel = async () => {
    if (await run(() => client.cancelPaperclipProvision(orbel.id))) await show(null)
  }
  return (
    <section className="m-connector-card">
      {error && <Banner tone="danger">{error}</Banner>}
      {!companies && <ApprovalWait approvalUrl={connector.provision?.approvalUrl} />}
      {companies?.length === 0 && <p>{t('paperclip.pending.no_company')}</p>}
      {companies && companies.length > 0 && <CompanyForm work={work} companies={companies} />}
      <div className="m-orbel-buttons">
        <button type="button" className="m-button" disabled={busy} onClick={() => void cancel()}>
          {t('common.cancel')}
        </button>
      </div>
    </section>
  )
}

/**
 * Shown whenever there is no company list, so also before the first answer and after a failed
 * poll.
 */
function ApprovalWait({ approvalUrl }: { approvalUrl: string | undefined }) {
  const { t } = useI18n()
  // Only an http or https address becomes a link, in upper or lower case. A missing address is
  // tested as an empty text and fails, as does one like `mailto:x`; the notice then stands without
  // a link.
  const isWebPage = /^https?:/i.test(approvalUrl ?? '')
  return (
    <>
      <p className="m-connector-waiting">
        <Spinner />
        {t('paperclip.pending.notice')}
      </p>
      {isWebPage && (
        <a href={approvalUrl} target="_blank" rel="noopener noreferrer">
          {approvalUrl}
        </a>
      )}
      <p className="m-field-hint">{t('paperclip.pending.hint')}</p>
    </>
  )
}

interface CompanyFormProps {
  work: PaperclipWork
  companies: { id: string; name: string }[]
}

/**
 * Mounted only with at least one company, so the first one can serve as the choice from the start.
 */
function CompanyForm({ work: { orbel, busy, run, show }, companies }: CompanyFormProps) {
  const { t } = useI18n()
  const client = useClient()
  // The initial value is read at the first render alone: a later list would not move a choice
  // already made. The empty fallback keeps the button disabled through `!companyId`.
  const [companyId, setCompanyId] = useState(companies[0]?.id ?? '')
  // The orbel's own name is a suggestion; editing it here changes the agent's name and not the
  // orbel.
  const [agentName, setAgentName] = useState(orbel.name)
  return (
    <form
      className="m-connector-form"
      onSubmit={(event) => {
        // Without this the browser would submit the form itself and load the page anew.
        event.preventDefault()
        // Request and `show` share one `run`, so a failure in either is reported in the same
        // place, and `show` is not reached if the request fails.
        void run(async () => {
          // Trimmed at sending and not while typing; otherwise a space between two words could not
          // be entered.
          const choice = { companyId, agentName: agentName.trim() }
          await show(await client.completePaperclipProvision(orbel.id, choice))
        })
      }}
    >
      <p>{t('paperclip.pending.approved')}</p>
      <label className="m-field">
        <span className="m-field-label">{t('paperclip.company')}</span>
        <select
          className="m-input"
          value={companyId}
          onChange={({ target }) => setCompanyId(target.value)}
        >
          {companies.map(({ id, name }) => (
            <option key={id} value={id}>
              {name}
            </option>
          ))}
        </select>
      </label>
      <TextField
        label={t('paperclip.agent_name')}
        value={agentName}
        onChange={({ target }) => setAgentName(target.value)}
      />
      <button type="submit" className="m-button is-primary" disabled={busy || !companyId}>
        {t(busy ? 'paperclip.working' : 'paperclip.pending.create')}
      </button>
    </form>
  )
}
