import { useLayoutEffect, useRef } from 'react'
import { PopoverLayer } from '@/foundation/dialogs/PopoverLayer'
import { useI18n } from '@/foundation/i18n/I18nProvider'
import type { HarnessOrbel } from '../link/harness-records'
import type { OrbelClone } from './catalog-lists'

interface ClonesMenuProps {
  orbel: HarnessOrbel
  clones: OrbelClone[]
  anchor: DOMRect
  onOpen: (sessionId: string, title: string) => void
  onClose: () => void
}

/** The orbel itself, or one of its clones? */
export function ClonesMenu({ orbel, clones, anchor, onOpen, onClose }: ClonesMenuProps) {
  const { t } = useI18n()
  const menu = useRef<HTMLDivElement>(null)
  useLayoutEffect(() => {
    if (menu.current) placeBeside(anchor, menu.current)
  }, [anchor])
  return (
    <PopoverLayer
      className="m-clones-layer"
      backdropClassName="m-clones-backdrop"
      onClose={onClose}
    >
      <div
        ref={menu}
        role="dialog"
        aria-modal="true"
        aria-label={t('orbels.clone.pick_title')}
        tabIndex={-1}
        className="m-menu m-clones"
      >
        <h2 className="m-clones-title">{orbel.name}</h2>
        <Choice
          title={t('orbels.home_chat')}
          note={t('orbels.clone.role_home')}
          onPick={() => onOpen(orbel.homeSessionId, orbel.name)}
        />
        {clones.map(({ id, title, isRunning }) => (
          <Choice
            key={id}
            title={title}
            note={t(isRunning ? 'chat.responding' : 'orbels.clone.role_badge')}
            onPick={() => onOpen(id, title)}
          />
        ))}
      </div>
    </PopoverLayer>
  )
}

const Choice = ({ title, note, onPick }: { title: string; note: string; onPick: () => void }) => (
  <button type="button" className="m-menu-item m-clones-choice" onClick={onPick}>
    <span className="m-clones-name">{title}</span>
    <span className="m-clones-note">{note}</span>
  </button>
)

const MARGIN_PX = 8
const GAP_PX = 6

/** Below the orbel that was tapped, or above it where the menu would leave the window. */
function placeBeside({ top, bottom, left }: DOMRect, menu: HTMLElement): void {
  const { offsetWidth, offsetHeight } = menu
  const below = bottom + GAP_PX
  const above = Math.max(MARGIN_PX, top - GAP_PX - offsetHeight)
  const furthest = window.innerWidth - offsetWidth - MARGIN_PX
  menu.style.top = `${below + offsetHeight > window.innerHeight ? above : below}px`
  menu.style.left = `${Math.max(MARGIN_PX, Math.min(left, furthest))}px`
}
