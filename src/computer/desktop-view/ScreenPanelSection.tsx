import { type ReactNode, useEffect, useRef, useState } from 'react'
import type { CloudAuth } from '@/api/http/client-headers'
import { useLoad } from '@/foundation/async/use-load'
import { usePolling } from '@/foundation/async/use-polling'
import { useI18n } from '@/foundation/i18n/I18nProvider'
import { FoldingSection } from '@/foundation/widgets/FoldingSection'
import { IconMonitor } from '@/foundation/widgets/icons'
import { screenHeldBy } from './choose-desktop-screen'
import { CompactLiveView } from './DesktopLiveView'
import { authKey } from './DesktopViewerDialog'
import { loadDesktopScreens } from './desktop-api'

const SCREEN_PANEL_REFRESH_MS = 20_000

interface ScreenPanelSectionProps {
  auth: CloudAuth | null
  /** Whose screen is shown. */
  orbelId: string
  /** Shows that screen large, or the whole computer. */
  onExpand: (screenId: string | null) => void
  /** Nobody sees the section. */
  paused: boolean
  /** The viewer is open, and shows the screen meanwhile. */
  fullViewOpen: boolean
  /** What it shows may be out of date whenever this changes. */
  refreshKey: unknown
}

/** The screen of the cloud computer that the chat's orbel works on; nothing without such a computer. */
export function ScreenPanelSection({
  auth,
  orbelId,
  onExpand,
  paused,
  fullViewOpen,
  refreshKey,
}: ScreenPanelSectionProps) {
  const { t } = useI18n()
  const signedIn = auth?.webUrl && auth.accessToken ? auth : null
  const { data, loading, reload } = useLoad(signedIn && authKey(signedIn), async () =>
    signedIn ? loadDesktopScreens(signedIn) : undefined,
  )
  const [isOpen, setIsOpen] = useState(true)
  const [isConnected, setIsConnected] = useState(false)

  const isShown = data?.runtimeAvailable === true
  usePolling(reload, isShown && isOpen && !paused && !isConnected ? SCREEN_PANEL_REFRESH_MS : null)
  useReloadOnChange(reload, refreshKey, paused)

  const held = data && screenHeldBy(data, orbelId)
  if (!data || !isShown) return null
  const { liveViewConfigured, running, screens } = data
  const message = !liveViewConfigured
    ? t('desktop_view.live_unavailable')
    : !running
      ? t('desktop_view.not_running')
      : !held && t('panel.screen.not_held')

  return (
    <FoldingSection
      title={t('panel.screen')}
      count={held && t('desktop_view.screen', { id: held.screenId })}
      onToggle={(open) => {
        setIsOpen(open)
        if (!open) setIsConnected(false)
      }}
    >
      {message ? (
        <Tile
          text={message}
          actions={
            <>
              <button
                type="button"
                className="m-button is-small is-quiet"
                disabled={loading}
                onClick={() => void reload()}
              >
                {t('panel.screen.refresh')}
              </button>
              {liveViewConfigured && running && screens.length > 0 && (
                <button
                  type="button"
                  className="m-button is-small is-quiet"
                  onClick={() => onExpand(null)}
                >
                  {t('panel.screen.open_computer')}
                </button>
              )}
            </>
          }
        />
      ) : !isConnected || !held || !signedIn ? (
        <button type="button" className="m-screen-tile" onClick={() => setIsConnected(true)}>
          <IconMonitor size={24} />
          {t('panel.screen.connect')}
        </button>
      ) : fullViewOpen ? (
        <Tile text={t('panel.screen.in_full_view')} />
      ) : (
        <CompactLiveView
          key={held.screenId}
          auth={signedIn}
          screenId={held.screenId}
          onOpen={() => onExpand(held.screenId)}
          onDisconnect={() => setIsConnected(false)}
        />
      )}
    </FoldingSection>
  )
}

const Tile = ({ text, actions }: { text: string; actions?: ReactNode }) => (
  <div className="m-screen-tile">
    <IconMonitor size={24} />
    <p>{text}</p>
    {actions && <div>{actions}</div>}
  </div>
)

function useReloadOnChange(reload: () => Promise<void>, key: unknown, paused: boolean): void {
  const seen = useRef({ key, paused })
  useEffect(() => {
    const { current } = seen
    if (Object.is(current.key, key) && current.paused === paused) return
    seen.current = { key, paused }
    if (!paused) void reload()
  }, [reload, key, paused])
}
