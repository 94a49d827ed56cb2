/*
 * Draws the entry for the overview and the outline of the files, and passes each choice on to the
 * place it is given. It holds no state itself: what is current and whether the outline is open
 * both come from that place.
 */
import { useI18n } from '@/foundation/i18n/I18nProvider'
import { PackOutline } from './PackOutline'
import type { Pack } from './use-pack'
import type { PackPlace } from './use-pack-place'

/** Leads to every file of a pack. Where there is no room beside them, it lies above them. */
export function PackNavigation({ pack, place }: { pack: Pack; place: PackPlace }) {
  const { t } = useI18n()
  // No current file means that the overview is shown, so its entry is marked then. Closing the
  // outline only takes a class away. The backdrop is left out of the tab order and hidden from
  // screen readers, as it serves only to close by tapping.
  const { current, isGallery, showsOutline, setShowsOutline, showFile, showOverview } = place
  return (
    <>
      {!isGallery && (
        <nav
          className={`m-pack-outline ${showsOutline ? 'is-open' : ''}`}
          aria-label={t('pack.tree')}
        >
          <button
            type="button"
            className="m-pack-outline-item"
            aria-current={!current}
            onClick={showOverview}
          >
            {t('pack.overview')}
          </button>
          <PackOutline group={pack.tree} currentPath={current?.file.path} onSelect={showFile} />
        </nav>
      )}
      {showsOutline && (
        <button
          type="button"
          className="m-pack-outline-backdrop"
          tabIndex={-1}
          aria-hidden="true"
          onClick={() => setShowsOutline(false)}
        />
      )}
    </>
  )
}
