import { useI18n } from '@/foundation/i18n/I18nProvider'
import { IconButton } from '@/foundation/widgets/IconButton'
import { IconClose } from '@/foundation/widgets/icons'
import type { useImageZoom } from './use-image-zoom'

/** The buttons stop a little before the ends. */
const LOWEST_SCALE = 1.01
const HIGHEST_SCALE = 3.99

interface LightboxToolsProps {
  zoom: Pick<ReturnType<typeof useImageZoom>, 'transform' | 'zoomIn' | 'zoomOut' | 'reset'>
  index: number
  count: number
  /** Leafs so many images onwards. */
  leaf: (step: number) => void
  onClose: () => void
}

export function LightboxTools({ zoom, index, count, leaf, onClose }: LightboxToolsProps) {
  const { t } = useI18n()
  const { scale } = zoom.transform
  return (
    <div className="m-lightbox-tools">
      {count > 1 && (
        <span className="m-lightbox-count" aria-live="polite">
          {index + 1}/{count}
        </span>
      )}
      <div className="m-lightbox-bar">
        <IconButton
          label={t('chat.image_zoom_out')}
          disabled={scale <= LOWEST_SCALE}
          onClick={zoom.zoomOut}
        >
          −
        </IconButton>
        <span className="m-lightbox-scale">{Math.round(scale * 100)}%</span>
        <IconButton
          label={t('chat.image_zoom_in')}
          disabled={scale >= HIGHEST_SCALE}
          onClick={zoom.zoomIn}
        >
          +
        </IconButton>
        <IconButton label={t('chat.image_zoom_reset')} onClick={zoom.reset}>
          1×
        </IconButton>
        {count > 1 && (
          <>
            <IconButton label={t('chat.image_prev')} onClick={() => leaf(-1)}>
              ‹
            </IconButton>
            <IconButton label={t('chat.image_next')} onClick={() => leaf(1)}>
              ›
            </IconButton>
          </>
        )}
      </div>
      <IconButton className="m-lightbox-close" label={t('common.close')} onClick={onClose}>
        <IconClose size={22} />
      </IconButton>
    </div>
  )
}
