import { type RefObject, useLayoutEffect, useState } from 'react'
import { useLatest } from '../async/use-latest'
import { pushOverlayBackHandler } from '../layout/back-handlers'
import { belongsToInputMethod } from '../layout/input-method'

/** From the lowest to the highest. */
const LEVELS = ['viewer', 'dialog', 'grant', 'crop', 'permission'] as const

export type ModalLevel = (typeof LEVELS)[number]

interface OpenLayer {
  element: HTMLElement
  height: number
  askToClose: () => void
  /** Where the focus was before it opened, and where it would have gone back to from there. */
  focusedBefore: Element[]
}

const openLayers: OpenLayer[] = []

/** The one that the user sees: the newest of the highest. */
function topmostLayer(): OpenLayer | undefined {
  const height = Math.max(...openLayers.map((layer) => layer.height))
  return openLayers.findLast((layer) => layer.height === height)
}

/** Only the topmost layer, and what it opened itself, can be touched, focused and read out. */
function shutOffWhatLiesBeneath(): void {
  const top = topmostLayer()?.element
  for (const child of document.body.children) {
    // One that is only playing its way out stays out of reach.
    if (!(child instanceof HTMLElement) || child.classList.contains('is-leaving')) continue
    const isOtherLayer = openLayers.some(({ element }) => element === child)
    const isOlder = top && child.compareDocumentPosition(top) & Node.DOCUMENT_POSITION_FOLLOWING
    child.inert = top !== undefined && child !== top && (isOtherLayer || Boolean(isOlder))
  }
}

/** A menu is gone by the time that the dialog closes which one of its items opened. */
function placesOfFocus(): Element[] {
  const focused = document.activeElement
  if (!focused) return []
  const layer = openLayers.find(({ element }) => element.contains(focused))
  return [focused, ...(layer?.focusedBefore ?? [])]
}

function returnFocus(places: Element[]): void {
  const place = places.find((element) => element.isConnected && !element.closest('[inert]'))
  if (place instanceof HTMLElement) place.focus({ preventScroll: true })
}

/** For what has closed under a layer: the place to which it would have given the focus back. */
export function offerFocusLater(place: Element): void {
  openLayers[0]?.focusedBefore.push(place)
}

/**
 * Makes an element, drawn into the document body, a modal layer for as long as it is there: the
 * focus moves into it and back, and Escape and Back ask the topmost layer to close.
 */
export function useModalLayer(
  ref: RefObject<HTMLElement | null>,
  level: ModalLevel,
  askToClose: () => void,
): void {
  const latestAskToClose = useLatest(askToClose)
  const [focusedBefore] = useState(placesOfFocus)

  useLayoutEffect(() => {
    const element = ref.current
    if (!element) return
    const layer: OpenLayer = {
      element,
      height: LEVELS.indexOf(level),
      askToClose: () => latestAskToClose.current(),
      focusedBefore,
    }
    openLayers.push(layer)
    shutOffWhatLiesBeneath()
    if (!element.contains(document.activeElement)) {
      element.querySelector<HTMLElement>('[role="dialog"]')?.focus({ preventScroll: true })
    }

    const removeBackHandler = pushOverlayBackHandler(() => {
      topmostLayer()?.askToClose()
      return true
    })
    const closeOnEscape = (event: KeyboardEvent) => {
      if (event.key !== 'Escape' || event.defaultPrevented || belongsToInputMethod(event)) return
      if (topmostLayer() !== layer) return
      event.preventDefault()
      layer.askToClose()
    }
    document.addEventListener('keydown', closeOnEscape)

    return () => {
      openLayers.splice(openLayers.indexOf(layer), 1)
      shutOffWhatLiesBeneath()
      removeBackHandler()
      document.removeEventListener('keydown', closeOnEscape)
      // By then the element is gone, and the focus with it, unless something else took it.
      queueMicrotask(() => {
        if (document.activeElement === document.body) returnFocus(focusedBefore)
      })
    }
  }, [ref, level, latestAskToClose, focusedBefore])
}
