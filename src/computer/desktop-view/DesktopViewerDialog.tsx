import { useRef, useState } from 'react'
import { createPortal } from 'react-dom'
import type { CloudAuth } from '@/api/http/client-headers'
import { useLoad } from '@/foundation/async/use-load'
import { useClosingAnimation } from '@/foundation/dialogs/closing-animation'
import { useModalLayer } from '@/foundation/dialogs/modal-layer'
import { useI18n } from '@/foundation/i18n/I18nProvider'
import { useVisibleArea } from '@/foundation/layout/visible-area'
import { IconButton } from '@/foundation/widgets/IconButton'
import { IconClose } from '@/foundation/widgets/icons'
import { Placeholder } from '@/foundation/widgets/Placeholder'
import { chooseDesktopScreen } from './choose-desktop-screen'
import { type DesktopScreen, loadDesktopScreens } from './desktop-api'
import './desktop-view.css'
import { DesktopLiveView } from './DesktopLiveView'

/** What to show first, and whether the user means to work on it. */
export interface DesktopViewing {
  screenId?: string | null
  orbelId?: string | null
  defaultControl?: boolean
}

interface DesktopViewerDialogProps extends DesktopViewing {
  auth: CloudAuth | null
  onClose: () => void
}

/** The cloud computer over the whole app, with a tab for each of its screens. */
export function DesktopViewerDialog({
  auth,
  screenId,
  orbelId,
  defaultControl,
  onClose,
}: DesktopViewerDialogProps) {
  const { t } = useI18n()
  const layer = useRef<HTMLDivElement>(null)
  useModalLayer(layer, 'viewer', onClose)
  useVisibleArea(layer)
  useClosingAnimation(layer)
  const [actionsSlot, setActionsSlot] = useState<HTMLElement | null>(null)
  const [picked, setPicked] = useState<string | null>(null)

  const signedIn = auth?.webUrl && auth.accessToken ? auth : null
  const { data: overview, error } = useLoad(signedIn && authKey(signedIn), async () =>
    signedIn ? loadDesktopScreens(signedIn) : undefined,
  )
  const selectedId = picked ?? (overview && chooseDesktopScreen(overview, screenId, orbelId))

  const notice = !signedIn
    ? t('desktop_view.sign_in')
    : !overview
      ? (error ?? t('desktop_view.loading'))
      : !overview.liveViewConfigured
        ? t('desktop_view.live_unavailable')
        : !overview.running
          ? t('desktop_view.not_running')
          : !selectedId && t('desktop_view.no_screens')

  return createPortal(
    <div ref={layer} className="m-desktop-viewer" data-swipe-owner="viewer">
      <div role="dialog" aria-modal="true" aria-label={t('desktop_view.title')} tabIndex={-1}>
        <header className="m-desktop-viewer-bar">
          <h2>{t('desktop_view.title')}</h2>
          <div ref={setActionsSlot} className="m-desktop-viewer-actions" />
          <IconButton
            label={t('desktop_view.close')}
            title={t('desktop_view.close')}
            onClick={onClose}
          >
            <IconClose size={20} />
          </IconButton>
        </header>
        {overview && selectedId && (
          <ScreenTabs screens={overview.screens} selectedId={selectedId} onPick={setPicked} />
        )}
        {notice || !signedIn || !selectedId ? (
          <Placeholder>{notice}</Placeholder>
        ) : (
          <DesktopLiveView
            key={selectedId}
            auth={signedIn}
            screenId={selectedId}
            defaultControl={defaultControl}
            actionsSlot={actionsSlot}
          />
        )}
      </div>
    </div>,
    document.body,
  )
}

export const authKey = ({ webUrl, accessToken }: CloudAuth) => `${webUrl} ${accessToken}`

interface ScreenTabsProps {
  screens: DesktopScreen[]
  selectedId: string
  onPick: (screenId: string) => void
}

function ScreenTabs({ screens, selectedId, onPick }: ScreenTabsProps) {
  const { t } = useI18n()
  // An orbel may ask for a screen that is too new for the list.
  const isListed = screens.some(({ screenId }) => screenId === selectedId)
  const shown: DesktopScreen[] = isListed ? screens : [...screens, { screenId: selectedId }]
  return (
    <div role="tablist" className="m-desktop-tabs" data-swipe-owner="scroll">
      {shown.map(({ screenId, holder }) => (
        <button
          key={screenId}
          type="button"
          role="tab"
          aria-selected={screenId === selectedId}
          className="m-desktop-tab"
          onClick={() => onPick(screenId)}
        >
          {t('desktop_view.screen', { id: screenId })}
          {(isListed || screenId !== selectedId) && (
            <small>{holder?.name ?? t('desktop_view.free')}</small>
          )}
        </button>
      ))}
    </div>
  )
}
