import { type FormEvent, type ReactNode, useId } from 'react'
import './interactions.css'

interface InteractionCardProps {
  eyebrow: string
  heading: string
  /** What went wrong last. */
  alert?: ReactNode
  actions: ReactNode
  onSubmit: () => void
  children: ReactNode
}

/** The frame of all that an agent asks of the user: a form within the conversation. */
export function InteractionCard({
  eyebrow,
  heading,
  alert,
  actions,
  onSubmit,
  children,
}: InteractionCardProps) {
  const headingId = useId()
  const submit = (event: FormEvent) => {
    event.preventDefault()
    onSubmit()
  }
  return (
    <section role="dialog" aria-labelledby={headingId} className="m-interaction">
      <form className="m-interaction-form" autoComplete="off" onSubmit={submit}>
        {/* An agent waits: who can't see the card hears of it. */}
        <div role="alert">
          <p className="m-interaction-eyebrow">{eyebrow}</p>
          <h3 id={headingId} className="m-interaction-heading">
            {heading}
          </h3>
        </div>
        {children}
        {alert && (
          <p role="alert" className="m-interaction-alert">
            {alert}
          </p>
        )}
        <div className="m-interaction-actions">{actions}</div>
      </form>
    </section>
  )
}
