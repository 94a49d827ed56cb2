import { useEffect, useState } from 'react'
import type { CreditGrantOffer } from '@/api/grants/credit-grant-records'
import { useClient } from '@/client/ClientProvider'
import { useTurnToAsk } from '@/foundation/dialogs/use-turn-to-ask'
import { useI18n } from '@/foundation/i18n/I18nProvider'
import { IconButton } from '@/foundation/widgets/IconButton'
import { IconClose } from '@/foundation/widgets/icons'
import { CreditGrantOfferDialog } from './CreditGrantOfferDialog'
import { pickCreditGrantOffer } from './credit-grant-offers'
import './grants.css'

type Ids = ReadonlySet<string>

interface CreditGrantPrompterProps {
  offers: CreditGrantOffer[]
  /** Not where somebody writes. */
  hasRoomForBanner: boolean
}

/**
 * Shows the offers that want to be seen. The shell mounts it for the signed-in user, so what was
 * closed is remembered until the sign-out.
 */
export function CreditGrantPrompter({ offers, hasRoomForBanner }: CreditGrantPrompterProps) {
  const client = useClient()
  const [closedBanners, setClosedBanners] = useState<Ids>(new Set())
  const [closedModals, setClosedModals] = useState<Ids>(new Set())
  const [openedId, setOpenedId] = useState<string | null>(null)
  /** Stays open while its grant is claimed, which takes it off the list. */
  const [modalId, setModalId] = useState<string | null>(null)

  useEffect(() => {
    const refresh = () => {
      if (document.visibilityState === 'visible') void client.refreshUserData()
    }
    document.addEventListener('visibilitychange', refresh)
    return () => document.removeEventListener('visibilitychange', refresh)
  }, [client])

  const modal = pickCreditGrantOffer(offers, 'modal', closedModals)
  if (modal && !modalId && !openedId) setModalId(modal.id)

  const banner = pickCreditGrantOffer(offers, 'banner', closedBanners)
  const mayAsk = useTurnToAsk(modalId !== null)
  const shownId = openedId ?? (mayAsk ? modalId : null)

  const close = () => {
    if (!openedId && modalId) {
      setClosedModals(new Set([...closedModals, modalId]))
      setModalId(null)
    }
    setOpenedId(null)
  }

  return (
    <>
      {banner && !openedId && hasRoomForBanner && (
        <OfferBanner
          offer={banner}
          onOpen={() => {
            setModalId(null)
            setOpenedId(banner.id)
          }}
          onClose={() => setClosedBanners(new Set([...closedBanners, banner.id]))}
        />
      )}
      {shownId && <CreditGrantOfferDialog key={shownId} offerId={shownId} onClose={close} />}
    </>
  )
}

interface OfferBannerProps {
  offer: CreditGrantOffer
  onOpen: () => void
  onClose: () => void
}

/** A strip of its own: laid over a screen, it would hide what stands at the screen's end. */
function OfferBanner({ offer, onOpen, onClose }: OfferBannerProps) {
  const { t } = useI18n()
  return (
    <section className="m-grant-banner" aria-label={t('credit_grant.banner_label')}>
      <button type="button" className="m-grant-offer" onClick={onOpen}>
        <span>{offer.summary}</span>
        <strong>{t('credit_grant.view')}</strong>
      </button>
      <IconButton label={t('credit_grant.close')} onClick={onClose}>
        <IconClose />
      </IconButton>
    </section>
  )
}
