import { type ReactNode, useEffect, useRef } from 'react'
import { ErrorBoundary, type FallbackProps } from 'react-error-boundary'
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
        <ErrorBoundary FallbackComponent={FailedScreen}>{children}</ErrorBoundary>
      </ActivePaneContext>
    </div>
  )
}

/** As the browsers put it. */
const MISSING_PART = /dynamically imported module|importing a module script|preload css/i

/** In place of a screen with a fault that no smaller part of it could keep to itself. */
export function FailedScreen({ error, resetErrorBoundary }: FallbackProps) {
  const { t } = useI18n()
  const isMissing = MISSING_PART.test(errorText(error))
  return (
    <Placeholder
      icon={<IconWarning />}
      title={t(isMissing ? 'mobile.part_not_loaded' : 'mobile.screen_failed')}
      action={
        <button
          type="button"
          className="m-button"
          // Browsers don't ask again for a file that once failed, and a newer release has others.
          onClick={isMissing ? () => location.reload() : resetErrorBoundary}
        >
          {t(isMissing ? 'mobile.not_loaded.retry' : 'mobile.screen_failed.retry')}
        </button>
      }
    />
  )
}
