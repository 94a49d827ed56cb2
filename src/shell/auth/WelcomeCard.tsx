import { type ReactNode, type RefObject, useEffect, useRef } from 'react'
import { useVisibleArea } from '@/foundation/layout/visible-area'
import './auth.css'

/** The app's whole screen before anybody is signed in: its name, and what the user is asked. */
export function WelcomeCard({ children }: { children: ReactNode }) {
  const page = useRef<HTMLElement>(null)
  useVisibleArea(page)
  useFieldInSight(page)
  return (
    <main ref={page} className="m-login">
      <div className="m-login-card">
        <h1 className="m-login-brand">
          <span className="m-login-mark" aria-hidden="true">
            O
          </span>
          Orbel
        </h1>
        {children}
      </div>
    </main>
  )
}

/** Scrolls to the field in use when the keyboard has taken its share of the page. */
function useFieldInSight(page: RefObject<HTMLElement | null>): void {
  useEffect(() => {
    const element = page.current
    if (!element) return
    const observer = new ResizeObserver(() => {
      const field = document.activeElement
      if (element.contains(field)) field?.scrollIntoView({ block: 'nearest' })
    })
    observer.observe(element)
    return () => observer.disconnect()
  }, [page])
}
