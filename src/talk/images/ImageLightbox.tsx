import { type CSSProperties, useEffect, useRef, useState } from 'react'
import { createPortal } from 'react-dom'
import { useLatest } from '@/foundation/async/use-latest'
import { useClosingAnimation } from '@/foundation/dialogs/closing-animation'
import { useModalLayer } from '@/foundation/dialogs/modal-layer'
import { useI18n } from '@/foundation/i18n/I18nProvider'
import type { MessageImage } from '@/foundation/records/chat-records'
import { IconButton } from '@/foundation/widgets/IconButton'
import { IconClose } from '@/foundation/widgets/icons'
import { Spinner } from '@/foundation/widgets/Spinner'
import { useImageZoom } from './use-image-zoom'
import { useLightboxUrl, usePreloadedNeighbours } from './use-lightbox-url'
import './images.css'

interface ImageLightboxProps {
  images: readonly MessageImage[]
  /** Which of them is shown; the owner changes it when asked to. */
  index: number
  /** Under which the first image was shown before. */
  seedUrl?: string
  onClose: () => void
  onNavigate: (index: number) => void
}

/** Shows images over the whole app, to be enlarged and leafed through. */
export function ImageLightbox({ images, index, seedUrl, onClose, onNavigate }: ImageLightboxProps) {
  const { t } = useI18n()
  const layer = useRef<HTMLDivElement>(null)
  useModalLayer(layer, 'viewer', onClose)
  useClosingAnimation(layer)

  const { url, markBroken } = useLightboxUrl(images, index, seedUrl)
  usePreloadedNeighbours(images, index)

  const [direction, setDirection] = useState(0)
  const canNavigate = images.length > 1
  const leaf = (step: number) => {
    if (!canNavigate) return
    setDirection(step)
    onNavigate((index + step + images.length) % images.length)
  }
  const zoom = useImageZoom({
    resetKey: index,
    canNavigate,
    onNavigatePrev: () => leaf(-1),
    onNavigateNext: () => leaf(1),
    onSingleTap: onClose,
    onPullAway: onClose,
  })
  useKeys({
    ArrowLeft: () => leaf(-1),
    ArrowRight: () => leaf(1),
    '+': zoom.zoomIn,
    '=': zoom.zoomIn,
    '-': zoom.zoomOut,
    _: zoom.zoomOut,
    '0': zoom.reset,
  })

  const name = images[index]?.fileName || t('chat.delivery_image')
  const place = {
    '--m-travel-x': `${canNavigate ? zoom.travel.x : 0}px`,
    '--m-travel-y': `${Math.max(0, zoom.travel.y)}px`,
    '--m-from': direction,
  } as CSSProperties
  return createPortal(
    <div
      ref={layer}
      className={`m-lightbox ${zoom.interacting ? 'is-held' : ''}`}
      style={place}
      data-swipe-owner="lightbox"
    >
      <div role="dialog" aria-modal="true" aria-label={name} tabIndex={-1}>
        <div ref={zoom.stageRef} className="m-lightbox-stage" {...zoom.stageProps}>
          {url === null && t('chat.image_failed')}
          {url === undefined && (
            <span className="m-lightbox-loading">
              <Spinner />
              {t('chat.image_loading')}
            </span>
          )}
          {url && (
            <div key={`${index} ${url}`} className="m-lightbox-image">
              <img
                src={url}
                alt={name}
                draggable={false}
                style={zoom.imageStyle}
                onError={markBroken}
              />
            </div>
          )}
        </div>
        <LightboxTools
          zoom={zoom}
          index={index}
          count={images.length}
          leaf={leaf}
          onClose={onClose}
        />
      </div>
    </div>,
    document.body,
  )
}

function useKeys(actions: Record<string, () => void>): void {
  const latest = useLatest(actions)
  useEffect(() => {
    const onKeyDown = (event: KeyboardEvent) => {
      // With these it is the browser's own zoom.
      if (!event.metaKey && !event.ctrlKey) latest.current[event.key]?.()
    }
    window.addEventListener('keydown', onKeyDown)
    return () => window.removeEventListener('keydown', onKeyDown)
  }, [latest])
}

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

function LightboxTools({ zoom, index, count, leaf, onClose }: LightboxToolsProps) {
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
        <IconButton label={`${t('chat.image_zoom_reset')} 1×`} onClick={zoom.reset}>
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
