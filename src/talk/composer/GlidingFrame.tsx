import { type ReactNode, useLayoutEffect, useRef } from 'react'

/**
 * Glides to the height of what it holds. That itself has its new height at once, so that the caret
 * in a text field never leaves the sight.
 */
export function GlidingFrame({ children }: { children: ReactNode }) {
  const frame = useRef<HTMLDivElement>(null)
  const content = useRef<HTMLDivElement>(null)
  useLayoutEffect(() => {
    const observer = new ResizeObserver(() => {
      if (!frame.current || !content.current) return
      frame.current.style.height = `${content.current.offsetHeight}px`
    })
    if (content.current) observer.observe(content.current)
    return () => observer.disconnect()
  }, [])
  return (
    <div ref={frame} className="m-gliding-frame">
      <div ref={content}>{children}</div>
    </div>
  )
}
