import { type CreditGrantDetail, creditGrantTitle } from '@/api/grants/credit-grant-records'
import { useI18n } from '@/foundation/i18n/I18nProvider'
import { Banner } from '@/foundation/widgets/Banner'
import { ModalDialog } from '@/foundation/widgets/ModalDialog'
import { claimDeadlineText, creditGrantAmountLabel } from './credit-grant-offers'
import { useCreditGrant } from './use-credit-grant'
import './grants.css'

interface CreditGrantOfferDialogProps {
  offerId: string
  onClose: () => void
  showNeverRemind?: boolean
}

export function CreditGrantOfferDialog({
  offerId,
  onClose,
  showNeverRemind = true,
}: CreditGrantOfferDialogProps) {
  const { t } = useI18n()
  const { grant, claiming, error, success, claim, neverRemind } = useCreditGrant(offerId, onClose)
  const detail = grant.data

  if (success) {
    return (
      <ModalDialog level="grant" label={success} ignoreBackdrop>
        <p className="m-grant-success" role="status">
          {success}
        </p>
      </ModalDialog>
    )
  }

  const unknown = grant.status === 'failed' ? 'credit_grant.load_failed' : 'credit_grant.not_found'
  return (
    <ModalDialog
      level="grant"
      title={detail && creditGrantTitle(detail)}
      label={t('credit_grant.banner_label')}
      busy={claiming}
      ignoreBackdrop
      onClose={onClose}
      actions={
        <>
          {detail && showNeverRemind && (
            <button
              type="button"
              className="m-button is-quiet is-wide"
              disabled={claiming}
              onClick={() => void neverRemind()}
            >
              {t('credit_grant.never_remind')}
            </button>
          )}
          <button type="button" className="m-button" disabled={claiming} onClick={onClose}>
            {t('credit_grant.close')}
          </button>
          {detail?.status === 'pending' && (
            <button
              type="button"
              className="m-button is-primary"
              disabled={claiming}
              onClick={() => void claim()}
            >
              {t(claiming ? 'credit_grant.claiming' : 'credit_grant.claim')}
            </button>
          )}
        </>
      }
    >
      {detail ? (
        <CreditGrantText detail={detail} error={error} />
      ) : (
        t(grant.status === 'unknown' ? 'credit_grant.loading' : unknown)
      )}
    </ModalDialog>
  )
}

function CreditGrantText({ detail, error }: { detail: CreditGrantDetail; error: string | null }) {
  const { t, locale } = useI18n()
  const deadline = claimDeadlineText(detail, locale.resolved)
  return (
    <div className="m-dialog-texts">
      {detail.detail.body && <p className="m-grant-body">{detail.detail.body}</p>}
      <p className="m-grant-amount">
        {creditGrantAmountLabel(detail.amount, detail.accountType, t)}
      </p>
      {deadline && <p>{t('credit_grant.deadline', { date: deadline })}</p>}
      {error && <Banner tone="danger">{error}</Banner>}
    </div>
  )
}
