import { useI18n } from '@/foundation/i18n/I18nProvider'

/** Keeps the place of the orbels, so that nothing moves below the finger when they arrive. */
export function CatalogSkeleton() {
  const { t } = useI18n()
  return (
    <>
      <div className="m-home-heading">
        <h2>{t('orbels.heading')}</h2>
      </div>
      <div className="m-orbel-catalog is-grid" aria-hidden="true">
        {['a', 'b', 'c'].map((key) => (
          <span key={key} className="m-orbel-entry m-orbel-tile">
            <span className="m-skeleton-face" />
          </span>
        ))}
      </div>
    </>
  )
}

/** Stands for chats that a new device still has to hear of. */
export const TaskListSkeleton = () => (
  <div className="m-task-skeleton" aria-hidden="true">
    {['a', 'b', 'c', 'd', 'e'].map((key) => (
      <div key={key} className="m-session-row">
        <span className="m-skeleton-face" />
        <span className="m-skeleton-line" />
        <span className="m-skeleton-line" />
      </div>
    ))}
  </div>
)
