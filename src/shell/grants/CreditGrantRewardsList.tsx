import { useState } from 'react'
import { type CreditGrantOffer, sortCreditGrants } from '@/api/grants/credit-grant-records'
import { useClient } from '@/client/ClientProvider'
import { useLoad } from '@/foundation/async/use-load'
import { ModalDialog } from '@/foundation/dialogs/ModalDialog'
import { useI18n } from '@/foundation/i18n/I18nProvider'
import { IconChevronRight } from '@/foundation/widgets/icons'
import { Row } from '@/foundation/widgets/Row'
import { CreditGrantOfferDialog } from './CreditGrantOfferDialog'
import { claimDeadlineText, creditGrantAmountLabel } from './credit-grant-offers'

/** All rewards, also those that show nowhere else. */
export function CreditGrantRewardsList({ onClose }: { onClose: () => void }) {
  const { t } = useI18n()
  const client = useClient()
  const grants = useLoad('grants', () => client.listCreditGrants({ includeDismissed: true }))
  const [openId, setOpenId] = useState<string | null>(null)

  if (openId) {
    const back = () => {
      setOpenId(null)
      void grants.reload()
    }
    return <CreditGrantOfferDialog offerId={openId} onClose={back} />
  }

  const offers = sortCreditGrants(grants.data?.items ?? [])
  const answered = grants.data ? 'rewards_empty' : 'load_failed'
  const whyEmpty = grants.status === 'unknown' ? 'loading' : answered
  return (
    <ModalDialog
      kind="sheet"
      level="grant"
      title={t('credit_grant.rewards_title')}
      onClose={onClose}
      actions={
        <button type="button" className="m-button" onClick={onClose}>
          {t('credit_grant.close')}
        </button>
      }
    >
      {offers.length === 0 && t(`credit_grant.${whyEmpty}`)}
      {offers.length > 0 && (
        <div className="m-card m-grant-offers">
          {offers.map((offer) => (
            <OfferRow key={offer.id} offer={offer} onOpen={() => setOpenId(offer.id)} />
          ))}
        </div>
      )}
    </ModalDialog>
  )
}

function OfferRow({ offer, onOpen }: { offer: CreditGrantOffer; onOpen: () => void }) {
  const { t, locale } = useI18n()
  const facts = [
    creditGrantAmountLabel(offer.amount, offer.accountType, t),
    claimDeadlineText(offer, locale.resolved),
    offer.dismissed && t('credit_grant.dismissed_tag'),
    offer.uiStyle === 'silent' && t('credit_grant.silent_tag'),
  ]
  return (
    <Row
      title={offer.summary}
      detail={facts.filter(Boolean).join(' · ')}
      end={<IconChevronRight />}
      onClick={onOpen}
    />
  )
}
