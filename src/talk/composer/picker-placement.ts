const POPOVER_MAX_WIDTH_PX = 280
const POPOVER_VIEWPORT_MARGIN_PX = 12
const GAP_PX = 8
/** So much stays free above, for the bar at the top. */
const TOP_PX = 72
const LOWEST_HEIGHT_PX = 160

interface Edges {
  left: number
  top: number
}

export interface PickerPlacement {
  bottom: number
  left: number
  width: number
  maxHeight: number
}

/** Where a popover stands above the button that opened it, and above the whole composer. */
export function pickerPlacement(
  composer: Edges,
  button: Edges | undefined,
  window: { width: number; height: number },
): PickerPlacement {
  const width = Math.min(POPOVER_MAX_WIDTH_PX, window.width - 2 * POPOVER_VIEWPORT_MARGIN_PX)
  const rightmost = window.width - width - POPOVER_VIEWPORT_MARGIN_PX
  const top = Math.min(composer.top, button?.top ?? composer.top)
  return {
    width,
    left: Math.max(POPOVER_VIEWPORT_MARGIN_PX, Math.min(rightmost, (button ?? composer).left)),
    bottom: window.height - top + GAP_PX,
    maxHeight: Math.max(LOWEST_HEIGHT_PX, Math.min(top - TOP_PX, window.height / 2)),
  }
}
