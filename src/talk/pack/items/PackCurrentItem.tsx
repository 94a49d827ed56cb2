import { type TouchEvent, useEffect, useRef } from 'react'
import { useI18n } from '@/foundation/i18n/I18nProvider'
import { onSelecting } from '@/foundation/layout/selecting-finger'
import type { TurnArtifact } from '@/foundation/records/chat-records'
import { IconButton } from '@/foundation/widgets/IconButton'
import { IconChevronLeft, IconChevronRight } from '@/foundation/widgets/icons'
import type { PackHost } from '../host'
import type { PackFlatItem } from '../tree'
import { PackCaption, PackItemTitle } from './PackCaption'
import { PackItemMedia } from './PackItemMedia'
import './items.css'

interface PackCurrentItemProps {
  host: PackHost
  item: PackFlatItem<TurnArtifact>
  index: number
  total: number
  /** File and caption side by side, where there is room. */
  isSheet: boolean
  showChips: boolean
  onStep: (by: 1 | -1) => void
}

/** One file of the pack with its caption. */
export function PackCurrentItem({
  host,
  item,
  index,
  total,
  isSheet,
  showChips,
  onStep,
}: PackCurrentItemProps) {
  const { t } = useI18n()
  const swipe = useStepSwipe(onStep)
  // The buttons stay: made anew, they would lose the focus, and pass for strays of the last tap.
  const key = `${item.file.path}@${item.file.updatedAt}`
  return (
    <>
      <div className="m-pack-item-head">
        <div key={key} className="m-pack-heading">
          {item.trail.length > 0 && <p>{item.trail.join(' / ')}</p>}
          <h3>
            <PackItemTitle host={host} item={item} />
          </h3>
        </div>
        <IconButton label={t('pack.prev')} disabled={index === 0} onClick={() => onStep(-1)}>
          <IconChevronLeft size={20} />
        </IconButton>
        <span className="m-pack-position">{t('pack.position', { index: index + 1, total })}</span>
        <IconButton label={t('pack.next')} disabled={index === total - 1} onClick={() => onStep(1)}>
          <IconChevronRight size={20} />
        </IconButton>
      </div>
      <div key={key} className={`m-pack-item ${isSheet ? 'is-sheet' : ''}`}>
        <div className="m-pack-media" {...swipe}>
          <PackItemMedia host={host} file={item.file} title={item.title} />
        </div>
        <PackCaption host={host} file={item.caption} showChips={showChips} />
      </div>
    </>
  )
}

const PACK_SWIPE_MIN_PX = 48
/** Where a finger moves something else to the side: the place in a film, or a wide table. */
const SWIPE_OWNERS = 'audio, video, [data-swipe-owner="scroll"]'

/** A swipe to the side leads to the file before or after. */
function useStepSwipe(onStep: (by: 1 | -1) => void) {
  const start = useRef<{ x: number; y: number } | null>(null)
  useEffect(() => {
    const stop = new AbortController()
    const drop = () => {
      start.current = null
    }
    onSelecting(drop, stop.signal)
    return () => stop.abort()
  }, [])
  return {
    onTouchStart({ target, touches }: TouchEvent) {
      const touch = touches[0]
      const isOwned = target instanceof Element && target.closest(SWIPE_OWNERS)
      const counts = touch && touches.length === 1 && !isOwned
      start.current = counts ? { x: touch.clientX, y: touch.clientY } : null
    },
    onTouchEnd({ changedTouches }: TouchEvent) {
      const end = changedTouches[0]
      if (!start.current || !end) return
      const dx = end.clientX - start.current.x
      const dy = end.clientY - start.current.y
      start.current = null
      if (Math.abs(dx) < PACK_SWIPE_MIN_PX || Math.abs(dx) <= 1.5 * Math.abs(dy)) return
      onStep(dx < 0 ? 1 : -1)
    },
  }
}
