import {
  type CompositionEvent,
  type FormEvent,
  type KeyboardEvent,
  type PointerEvent,
  type RefObject,
  useEffect,
  useRef,
  useState,
} from 'react'
import { useLatest } from '@/foundation/async/use-latest'
import { KeyboardInput } from './keyboard-input'
import type { LiveViewSession, LiveViewState } from './live-view-session'
import { PointerInput } from './pointer-input'
import { canvasPosition } from './pointer-position'

const TAKEOVER_HINT_MS = 1800

/** How the user takes the remote screen over, works on it, and hands it back. */
export function useRemoteControl(
  session: LiveViewSession,
  { hasInput, hasControl, inputState, canvas }: LiveViewState,
  picture: RefObject<HTMLElement | null>,
) {
  const overlay = useRef<HTMLDivElement>(null)
  const field = useRef<HTMLTextAreaElement>(null)
  const [pointer] = useState(() => new PointerInput(session.send))
  const [keyboard] = useState(() => new KeyboardInput(session.send))
  const [showsHint, setShowsHint] = useState(false)
  const [isTyping, setIsTyping] = useState(false)
  const hintTimer = useRef<ReturnType<typeof setTimeout>>(undefined)
  const isTouch = useRef(false)

  const canTakeOver = hasInput && !hasControl
  const isInControl = hasInput && hasControl
  const isInteractive = isInControl && inputState === 'open'

  const hideHint = () => {
    clearTimeout(hintTimer.current)
    setShowsHint(false)
  }
  const showHint = () => {
    clearTimeout(hintTimer.current)
    hintTimer.current = setTimeout(() => setShowsHint(false), TAKEOVER_HINT_MS)
    setShowsHint(true)
  }
  const takeOver = () => {
    if (inputState !== 'open') return
    hideHint()
    session.store.set({ hasControl: true })
    if (!isTouch.current) field.current?.focus()
  }
  const release = () => {
    keyboard.release()
    field.current?.blur()
    session.store.set({ hasControl: false })
  }

  /** Letters that a keyboard still makes a word of belong to where the user typed them, not to the next place. */
  const finishWord = () => {
    if (!field.current?.value) return
    field.current.blur()
    field.current.focus()
  }

  const placeOf = (event: { clientX: number; clientY: number }) => {
    const video = picture.current?.querySelector('video')
    const frame = (video ?? picture.current)?.getBoundingClientRect()
    const size = video?.videoWidth ? { width: video.videoWidth, height: video.videoHeight } : canvas
    return frame ? canvasPosition(event, frame, size, canvas) : { x: 0, y: 0 }
  }

  const onWheel = useLatest((event: WheelEvent) => {
    event.preventDefault()
    pointer.wheel(event, placeOf(event))
  })
  useEffect(() => {
    const element = overlay.current
    const listener = (event: WheelEvent) => onWheel.current(event)
    // React's own listener could not keep the page from scrolling.
    element?.addEventListener('wheel', listener, { passive: false })
    return () => element?.removeEventListener('wheel', listener)
  }, [onWheel])
  useEffect(() => {
    if (!isInControl) field.current?.blur()
  }, [isInControl])
  useEffect(
    () => () => {
      pointer.stop()
      clearTimeout(hintTimer.current)
    },
    [pointer],
  )

  const press = (t: 'down' | 'up') => (event: PointerEvent) => {
    if (t === 'down') isTouch.current = event.pointerType === 'touch'
    if (!isInteractive || !event.isPrimary) return
    if (t === 'down') {
      event.preventDefault()
      finishWord()
      if (!isTouch.current) field.current?.focus()
      event.currentTarget.setPointerCapture(event.pointerId)
    }
    pointer.press(t, event.button, placeOf(event))
  }

  return {
    canTakeOver,
    isInteractive,
    showsHint,
    isTyping,
    release,
    toggleKeyboard: () => (isTyping ? field.current?.blur() : field.current?.focus()),
    overlayProps: {
      ref: overlay,
      onPointerDown: press('down'),
      onPointerUp: press('up'),
      onPointerCancel: press('up'),
      onPointerMove(event: PointerEvent) {
        if (isInteractive && event.isPrimary) pointer.move(placeOf(event))
        else if (canTakeOver && event.pointerType !== 'touch') showHint()
      },
      onPointerLeave(event: PointerEvent) {
        if (event.pointerType !== 'touch') hideHint()
      },
      onContextMenu: (event: FormEvent) => event.preventDefault(),
      onClick() {
        if (!canTakeOver) return
        if (isTouch.current && !showsHint) showHint()
        else takeOver()
      },
    },
    fieldProps: {
      ref: field,
      onFocus: () => setIsTyping(true),
      onBlur() {
        setIsTyping(false)
        keyboard.release()
      },
      onKeyDown: (event: KeyboardEvent) => keyboard.down(event.nativeEvent),
      onKeyUp: (event: KeyboardEvent) => keyboard.up(event.nativeEvent),
      onCompositionEnd(event: CompositionEvent<HTMLTextAreaElement>) {
        keyboard.text(event.data)
        event.currentTarget.value = ''
      },
      onInput(event: FormEvent<HTMLTextAreaElement>) {
        if ((event.nativeEvent as InputEvent).isComposing) return
        keyboard.text(event.currentTarget.value)
        event.currentTarget.value = ''
      },
    },
  }
}

export type RemoteControl = ReturnType<typeof useRemoteControl>
