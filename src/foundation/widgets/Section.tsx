import { type ReactNode, useId } from 'react'

interface SectionProps {
  title?: ReactNode
  /** Small print below. */
  note?: ReactNode
  children: ReactNode
}

/** A card of rows under a heading. */
export function Section({ title, note, children }: SectionProps) {
  const titleId = useId()
  return (
    <section className="m-section" aria-labelledby={title ? titleId : undefined}>
      {title && (
        <h2 id={titleId} className="m-section-title">
          {title}
        </h2>
      )}
      <div className="m-card">{children}</div>
      {note && <p className="m-section-note">{note}</p>}
    </section>
  )
}
