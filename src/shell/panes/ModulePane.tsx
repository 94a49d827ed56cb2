import { type ReactNode, useEffect, useRef } from 'react'
import { ActivePaneContext } from '@/foundation/layout/back-handlers'
import { FailedScreenGuard } from './FailedScreenGuard'

/**
 * One module of the app. It stays mounted while another is on screen, and keeps its size, so that
 * texts, scroll positions and the note editor's measures survive.
 */
export function ModulePane({ active, children }: { active: boolean; children: ReactNode }) {
  const pane = useRef<HTMLDivElement>(null)

  useEffect(() => {
    // What has the focus in a pane that is no longer seen would keep the keyboard open.
    if (!active && pane.current?.contains(document.activeElement)) {
      ;(document.activeElement as HTMLElement).blur()
    }
  }, [active])

  return (
    <div ref={pane} className={`m-pane ${active ? 'is-active' : ''}`} inert={!active}>
      <ActivePaneContext value={active}>
        <FailedScreenGuard>{children}</FailedScreenGuard>
      </ActivePaneContext>
    </div>
  )
}
