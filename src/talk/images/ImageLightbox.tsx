import { type CSSProperties, useEffect, useRef, useState } from 'react'
import { createPortal } from 'react-dom'
import { useLatest } from '@/foundation/async/use-latest'
import { useI18n } from '@/foundation/i18n/I18nProvider'
import type { MessageImage } from '@/foundation/records/chat-records'
import { useClosingAnimation } from '@/foundation/widgets/closing-animation'
import { useModalLayer } from '@/foundation/widgets/modal-layer'
import { Spinner } from '@/foundation/widgets/Spinner'
import { LightboxTools } from './LightboxTools'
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

  const { url, noteBroken } = useLightboxUrl(images, index, seedUrl)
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
                onError={noteBroken}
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
