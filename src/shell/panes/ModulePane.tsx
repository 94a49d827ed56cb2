import { Component, type ReactNode, useEffect, useRef } from 'react'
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

/** Keeps a fault in one screen from taking the whole app away. */
export class FailedScreenGuard extends Component<{ children: ReactNode }, { failed: boolean }> {
  override state = { failed: false }

  static getDerivedStateFromError() {
    return { failed: true }
  }

  override render() {
    if (!this.state.failed) return this.props.children
    return <FailedScreen onRetry={() => this.setState({ failed: false })} />
  }
}

function FailedScreen({ onRetry }: { onRetry: () => void }) {
  const { t } = useI18n()
  return (
    <Placeholder
      icon={<IconWarning />}
      title={t('mobile.screen_failed')}
      action={
        <button type="button" className="m-button" onClick={onRetry}>
          {t('mobile.screen_failed.retry')}
        </button>
      }
    />
  )
}
