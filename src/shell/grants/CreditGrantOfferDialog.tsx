import { useEffect, useRef, useState } from 'react'
import {
  type CreditGrantClaimResult,
  type CreditGrantDetail,
  creditGrantTitle,
} from '@/api/grants/credit-grant-records'
import { useClient } from '@/client/ClientProvider'
import { useLoad } from '@/foundation/async/use-load'
import { ModalDialog } from '@/foundation/dialogs/ModalDialog'
import { useI18n } from '@/foundation/i18n/I18nProvider'
import { oneOf } from '@/foundation/values/json-values'
import { Banner } from '@/foundation/widgets/Banner'
import { claimDeadlineText, creditGrantAmountLabel } from './credit-grant-offers'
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
  const isClaimed = detail.status === 'claimed'
  const deadline = isClaimed ? null : claimDeadlineText(detail, locale.resolved)
  return (
    <div className="m-dialog-texts">
      {detail.detail.body && <p className="m-grant-body">{detail.detail.body}</p>}
      <p className="m-grant-amount">
        {creditGrantAmountLabel(detail.amount, detail.accountType, t)}
      </p>
      {deadline && <p>{t('credit_grant.deadline', { date: deadline })}</p>}
      {isClaimed && <Banner tone="success">{t('credit_grant.already_claimed')}</Banner>}
      {error && <Banner tone="danger">{error}</Banner>}
    </div>
  )
}

/** Long enough to read the good news. */
const SUCCESS_SHOWN_MS = 1_200

/** Refusals after which the grant is not what it was when it was opened. */
const CHANGED = ['CLAIM_EXPIRED', 'CLAIM_REVOKED', 'CLAIM_NOT_FOUND', 'CLAIM_ALREADY_DONE'] as const

/** One grant with its claim; `onClose` follows by itself when it has been claimed. */
function useCreditGrant(offerId: string, onClose: () => void) {
  const client = useClient()
  const { t } = useI18n()
  const grant = useLoad(offerId, () => client.getCreditGrantDetail(offerId))
  const [claiming, setClaiming] = useState(false)
  const [error, setError] = useState<string | null>(null)
  const [success, setSuccess] = useState<string | null>(null)
  const timer = useRef<ReturnType<typeof setTimeout>>(undefined)
  useEffect(() => () => clearTimeout(timer.current), [])

  const isClaimed = grant.data?.status === 'claimed'
  useEffect(() => {
    // Another device has done so, and this one still offers it.
    if (isClaimed) void client.refreshUserData()
  }, [client, isClaimed])

  async function explainRefusal(result: CreditGrantClaimResult & { success: false }) {
    // A conflict without a reason of its own comes from a claim that has been made before.
    const conflict = result.status === 409 ? 'CLAIM_ALREADY_DONE' : undefined
    const code = oneOf(result.code, CHANGED) ?? conflict
    if (!code) {
      setError(result.error || t('credit_grant.claim_failed'))
      return
    }
    setError(t(`credit_grant.error.${code}`))
    await client.refreshUserData()
    await grant.reload()
    // Only this one says that the status is being refreshed, which is now done.
    if (code === 'CLAIM_ALREADY_DONE') setError(null)
  }

  async function claim(): Promise<void> {
    setClaiming(true)
    setError(null)
    try {
      const result = await client.claimCreditGrant(offerId)
      if (result.success) {
        const key = result.alreadyClaimed ? 'already_claimed' : 'claim_success'
        setSuccess(t(`credit_grant.${key}`))
        timer.current = setTimeout(onClose, SUCCESS_SHOWN_MS)
      } else {
        await explainRefusal(result)
      }
    } catch {
      setError(t('credit_grant.claim_failed'))
    } finally {
      setClaiming(false)
    }
  }

  async function neverRemind(): Promise<void> {
    await client.dismissCreditGrant(offerId, 'never_remind').catch(() => false)
    onClose()
  }

  return { grant, claiming, error, success, claim, neverRemind }
}
