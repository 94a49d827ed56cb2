import { Component, type ReactNode, useEffect, useRef } from 'react'
import { errorText } from '@/foundation/async/error-text'
import { useI18n } from '@/foundation/i18n/I18nProvider'
import { ActivePaneContext } from '@/foundation/layout/back-handlers'
import { IconWarning } from '@/foundation/widgets/icons'
import { Placeholder } from '@/foundation/widgets/Placeholder'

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

/** As the browsers put it. */
const MISSING_PART = /dynamically imported module|importing a module script|preload css/i

type Fault = 'broken' | 'not-loaded'

/** Keeps a fault in one screen from taking the whole app away. */
export class FailedScreenGuard extends Component<{ children: ReactNode }, { fault: Fault | null }> {
  override state = { fault: null }

  static getDerivedStateFromError(error: unknown): { fault: Fault } {
    return { fault: MISSING_PART.test(errorText(error)) ? 'not-loaded' : 'broken' }
  }

  override render() {
    const { fault } = this.state
    if (!fault) return this.props.children
    return <FailedScreen fault={fault} onRetry={() => this.setState({ fault: null })} />
  }
}

function FailedScreen({ fault, onRetry }: { fault: Fault; onRetry: () => void }) {
  const { t } = useI18n()
  const isMissing = fault === 'not-loaded'
  return (
    <Placeholder
      icon={<IconWarning />}
      title={t(isMissing ? 'mobile.part_not_loaded' : 'mobile.screen_failed')}
      action={
        <button
          type="button"
          className="m-button"
          // Browsers don't ask again for a file that once failed, and a newer release has others.
          onClick={isMissing ? () => location.reload() : onRetry}
        >
          {t(isMissing ? 'mobile.not_loaded.retry' : 'mobile.screen_failed.retry')}
        </button>
      }
    />
  )
}
