import { useClient } from '@/client/ClientProvider'
import { useAction } from '@/foundation/async/use-action'
import { useI18n } from '@/foundation/i18n/I18nProvider'
import { failReadably } from '@/orbels/cloud-orbel-error-text'

interface LaneSessionLinkProps {
  sessionId: string
  /** Through which messenger it is held. */
  kind: string
  title: string
  label: string
  onOpenSession: (sessionId: string) => void
}

/** Leads to a conversation that is held elsewhere, to read. */
export function LaneSessionLink({
  sessionId,
  kind,
  title,
  label,
  onOpenSession,
}: LaneSessionLinkProps) {
  const { t } = useI18n()
  const client = useClient()
  const opening = useAction(async () => {
    const session = await client
      .openCloudLaneSession(sessionId, title, kind)
      .catch(failReadably(t, 'im.wechat.err_generic'))
    onOpenSession(session.id)
  })
  return (
    <>
      <button
        type="button"
        className="m-lane-link"
        disabled={opening.busy}
        onClick={() => void opening.run()}
      >
        {label}
      </button>
      {opening.error && (
        <span role="alert" className="m-field-hint is-error">
          {opening.error}
        </span>
      )}
    </>
  )
}
