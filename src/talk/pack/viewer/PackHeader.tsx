import { useI18n } from '@/foundation/i18n/I18nProvider'
import { IconButton } from '@/foundation/widgets/IconButton'
import { IconChatBubble, IconClose, IconList } from '@/foundation/widgets/icons'
import { SegmentedControl } from '@/foundation/widgets/SegmentedControl'
import { isArtboardPack, PACK_VIEW_MODES } from '../files'
import type { Pack } from '../use-pack'
import type { PackPlace } from './use-pack-place'

interface PackHeaderProps {
  pack: Pack
  place: PackPlace
  commentCount: number
  showsComments: boolean
  onToggleComments: () => void
  onClose: () => void
}

/** Names the pack, and holds the ways to look at it. */
export function PackHeader({
  pack: { dir, meta, title },
  place,
  commentCount,
  showsComments,
  onToggleComments,
  onClose,
}: PackHeaderProps) {
  const { t } = useI18n()
  const { isGallery, mode, setMode, showsOutline, setShowsOutline } = place
  return (
    <header className="m-pack-header">
      {!isGallery && (
        <IconButton
          label={t('pack.tree')}
          className="m-pack-outline-toggle"
          aria-expanded={showsOutline}
          onClick={() => setShowsOutline(!showsOutline)}
        >
          <IconList size={20} />
        </IconButton>
      )}
      <div className="m-pack-heading" title={dir}>
        <h2>{title}</h2>
        {meta.summary && <p>{meta.summary}</p>}
      </div>
      {isArtboardPack(meta) && (
        <div className="m-pack-modes">
          <SegmentedControl
            label={t('pack.label')}
            options={[...PACK_VIEW_MODES, 'browse' as const].map((value) => ({
              value,
              label: t(`pack.layout.${value}`),
            }))}
            value={mode}
            onChange={setMode}
          />
        </div>
      )}
      <button
        type="button"
        className="m-pack-comments-toggle"
        aria-label={t('pack.comments')}
        aria-pressed={showsComments}
        onClick={onToggleComments}
      >
        <IconChatBubble size={20} />
        <span className="m-pack-comments-label">{t('pack.comments')}</span>
        {commentCount > 0 && <span>{commentCount}</span>}
      </button>
      <IconButton label={t('pack.close')} onClick={onClose}>
        <IconClose size={20} />
      </IconButton>
    </header>
  )
}
