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
  const size = { width: window.innerWidth, height: window.innerHeight }
  return (
    <PopoverLayer
      className="m-clones-layer"
      backdropClassName="m-clones-backdrop"
      onClose={onClose}
    >
      <div
        role="dialog"
        aria-modal="true"
        aria-label={t('orbels.clone.pick_title')}
        tabIndex={-1}
        className="m-menu m-clones"
        style={clonesMenuPlacement(anchor, clones.length, size)}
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

const WIDTH_PX = 220
const MARGIN_PX = 8
const GAP_PX = 6
const HEADING_PX = 48
const ENTRY_PX = 44

interface Size {
  width: number
  height: number
}

/** Where the menu with an orbel and its clones stands beside the orbel that was tapped. */
function clonesMenuPlacement(
  anchor: Pick<DOMRect, 'top' | 'bottom' | 'left'>,
  cloneCount: number,
  window: Size,
): { top: number; left: number } {
  const height = HEADING_PX + (cloneCount + 1) * ENTRY_PX
  const below = anchor.bottom + GAP_PX
  const above = Math.max(MARGIN_PX, anchor.top - GAP_PX - height)
  return {
    top: below + height > window.height ? above : below,
    left: Math.max(MARGIN_PX, Math.min(anchor.left, window.width - WIDTH_PX - MARGIN_PX)),
  }
}
