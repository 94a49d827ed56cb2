import type { ReactNode } from 'react'

/** Beside the name of a connection: whether it works or waits for the user; nothing without one. */
export type ConnectorDot = 'connected' | 'attention' | null

interface ConnectorStateProps {
  dot: ConnectorDot
  title: string
  /** Such as the name of the bot. */
  about?: string
  children?: ReactNode
}

/** How a connection is doing, in one look. */
export const ConnectorState = ({ dot, title, about, children }: ConnectorStateProps) => (
  <div className="m-connector-state">
    <span className={`m-connector-dot is-${dot}`} />
    <div>
      <strong>{title}</strong>
      {about && <p>{about}</p>}
      {children}
    </div>
  </div>
)
