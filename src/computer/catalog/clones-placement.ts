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
export function clonesMenuPlacement(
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
