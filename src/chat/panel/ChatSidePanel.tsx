/*
 * Keeps the chat panel in the page at all times and moves it by class names, while its content is
 * mounted just for as long as it can be seen. Beside the conversation it is docked and leaves the
 * rest usable. Over the conversation it gets a backdrop, and useCoveringPanel makes its siblings
 * inert, takes the focus and gives it back on closing. Both hooks work on the same aside element,
 * which is inert itself while closed.
 */
import { type RefObject, useEffect, useRef, useState } from 'react'
import { useLatest } from '@/foundation/async/use-latest'
import { offerFocusLater } from '@/foundation/dialogs/modal-layer'
import { useI18n } from '@/foundation/i18n/I18nProvider'
import { belongsToInputMethod } from '@/foundation/layout/input-method'
import { IconButton } from '@/foundation/widgets/IconButton'
import { IconClose } from '@/foundation/widgets/icons'
import type { ChatScreen } from '../screen/chat-screen'
import { PanelContent, type PanelOpeners } from './PanelContent'
import './panel.css'

interface ChatSidePanelProps extends PanelOpeners {
  screen: ChatScreen
}

/** Who works in the open chat and what it produced: over the conversation, or docked beside it. */
export function ChatSidePanel({ screen, ...openers }: ChatSidePanelProps) {
  const { t } = useI18n()
  const { panel, shell } = screen
  const { isOpen, close } = panel
  const aside = useRef<HTMLElement>(null)
  // A docked panel covers nothing, so it neither takes the focus nor closes on Escape. Switching
  // between docked and covering while open runs the effect or its cleanup.
  useCoveringPanel(aside, isOpen && !shell.beside, close)
  const isDrawn = useDrawnUntilGone(aside, isOpen)

  return (
    <>
      {!shell.beside && (
        <button
          type="button"
          className={`m-panel-backdrop ${isOpen ? 'is-open' : ''}`}
          data-swipe-owner="panel"
          tabIndex={-1}
          aria-hidden="true"
          onClick={close}
        />
      )}
      <aside
        ref={aside}
        tabIndex={-1}
        className={`m-chat-panel ${shell.beside ? 'is-docked' : ''} ${isOpen ? 'is-open' : ''}`}
        data-swipe-owner="panel"
        aria-label={t('mobile.chat_panel.title')}
        inert={!isOpen}
      >
        <header className="m-chat-panel-header">
          <h2>{t('mobile.chat_panel.title')}</h2>
          <IconButton label={t('common.close')} onClick={close}>
            <IconClose size={20} />
          </IconButton>
        </header>
        {isDrawn && <PanelContent screen={screen} {...openers} />}
      </aside>
    </>
  )
}

/** Drawn until it has slid away, where it slides at all; a closed panel follows nothing. */
function useDrawnUntilGone(ref: RefObject<HTMLElement | null>, isOpen: boolean): boolean {
  const [isDrawn, setIsDrawn] = useState(isOpen)
  // Set while rendering and not in an effect: React renders again at once, so the content is there
  // in the first frame of the opening panel.
  if (isOpen && !isDrawn) setIsDrawn(true)
  useEffect(() => {
    if (isOpen) return
    // Reopening before the slide has ended runs the cleanup, which keeps the late promise from
    // removing the content of a panel that is open again.
    let isCurrent = true
    // Runs after the class has changed, so the closing transition is listed. With no animation the
    // list is empty, and the content goes right away.
    const slides = ref.current?.getAnimations() ?? []
    // The finished promise of a cancelled animation rejects. allSettled waits for that as well,
    // where all would skip the removal.
    void Promise.allSettled(slides.map(({ finished }) => finished)).then(
      () => isCurrent && setIsDrawn(false),
    )
    return () => {
      isCurrent = false
    }
  }, [ref, isOpen])
  return isDrawn
}

/**
 * What the open panel covers is out of reach for keys and screen readers as well. Escape closes it,
 * and the focus returns to where it was.
 */
function useCoveringPanel(
  ref: RefObject<HTMLElement | null>,
  isCovering: boolean,
  close: () => void,
): void {
  const latestClose = useLatest(close)
  useEffect(() => {
    const panel = ref.current
    if (!panel || !isCovering) return
    // Must be read before the siblings become inert and the panel is focused, since both can move
    // the focus.
    const before = document.activeElement
    // Siblings with aria-hidden are left out. The backdrop is one of them and must stay clickable,
    // as a click on it closes the panel.
    const covered = [...(panel.parentElement?.children ?? [])].filter(
      (element): element is HTMLElement =>
        element instanceof HTMLElement && element !== panel && !element.ariaHidden,
    )
    for (const element of covered) element.inert = true
    panel.focus({ preventScroll: true })

    const closeOnEscape = (event: KeyboardEvent) => {
      // An Escape that something inside the panel has handled, or that belongs to an input method,
      // must not close the panel too.
      if (event.key !== 'Escape' || event.defaultPrevented || belongsToInputMethod(event)) return
      latestClose.current()
    }
    panel.addEventListener('keydown', closeOnEscape)
    return () => {
      panel.removeEventListener('keydown', closeOnEscape)
      // Comes before the focus is returned, because an element inside an inert one can't be
      // focused.
      for (const element of covered) element.inert = false
      const isFocusHere = panel.contains(document.activeElement)
      // The body is the active element when the focused one has vanished or lost its focus.
      const isFocusLost = document.activeElement === document.body
      if (!(before instanceof HTMLElement)) return
      // The focus is taken back only from the panel or from nowhere. If it has moved on to
      // something else, it stays there, and the earlier element is just offered for later.
      if (isFocusHere || isFocusLost) before.focus({ preventScroll: true })
      else offerFocusLater(before)
    }
  }, [ref, isCovering, latestClose])
}
