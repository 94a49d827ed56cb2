import { type ReactNode, useRef } from 'react'
import { useVisibleArea } from '@/foundation/widgets/visible-area'
import { useFieldInSight } from './use-field-in-sight'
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
