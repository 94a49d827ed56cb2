import { useClient } from '@/client/ClientProvider'
import { useLoad } from '@/foundation/async/use-load'
import { useI18n } from '@/foundation/i18n/I18nProvider'
import { formatDate } from '@/foundation/time/time-format'
import { Banner } from '@/foundation/widgets/Banner'
import { ModalDialog } from '@/foundation/widgets/ModalDialog'
import { Placeholder } from '@/foundation/widgets/Placeholder'
import { OrbelAvatar } from '../avatar/OrbelAvatar'
import { cloudOrbelErrorText } from '../cloud-orbel-error-text'
import './details.css'

interface OrbelDetailsDialogProps {
  orbelId: string
  onClose: () => void
  onOpenHome: (homeSessionId: string, orbelId: string) => void
}

/** Who an orbel is. For now without its memory, its dreams and what it may do. */
export function OrbelDetailsDialog({ orbelId, onClose, onOpenHome }: OrbelDetailsDialogProps) {
  const { t, locale } = useI18n()
  const client = useClient()
  const { status, data, error } = useLoad(orbelId, () => client.getCloudOrbelDetails(orbelId))
  const orbel = data?.orbel

  return (
    <ModalDialog
      kind="sheet"
      title={t('orbels.details.title')}
      onClose={onClose}
      actions={
        <>
          <button type="button" className="m-button" onClick={onClose}>
            {t('orbels.details.close')}
          </button>
          {orbel?.homeSessionId && (
            <button
              type="button"
              className="m-button is-primary"
              onClick={() => onOpenHome(orbel.homeSessionId, orbel.id)}
            >
              {t('nav.chat')}
            </button>
          )}
        </>
      }
    >
      {error && <Banner tone="danger">{cloudOrbelErrorText(error, t)}</Banner>}
      {status === 'unknown' && <Placeholder>{t('orbels.details.loading')}</Placeholder>}
      {data && orbel && (
        <article className="m-orbel-details">
          <OrbelAvatar orbel={orbel} size={72} />
          <h3>{orbel.name}</h3>
          <small>
            {`${t('panel.overview.known_since')} ${formatDate(orbel.createdAt, locale.resolved)}`}
          </small>
          <p>{data.soul || t('orbels.details.soul_empty')}</p>
        </article>
      )}
    </ModalDialog>
  )
}
