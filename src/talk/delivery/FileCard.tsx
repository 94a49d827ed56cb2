import type { ReactNode } from 'react'

interface FileCardProps {
  icon: ReactNode
  name: string
  /** Shown when the pointer rests on it. */
  fullName: string
  meta: string
  busy?: boolean
  failed?: boolean
  onOpen: () => void
}

/** A file that opens when tapped. */
export function FileCard({ icon, name, fullName, meta, busy, failed, onOpen }: FileCardProps) {
  return (
    <button
      type="button"
      className={`m-file-card${failed ? ' is-failed' : ''}`}
      title={fullName}
      disabled={busy}
      onClick={onOpen}
    >
      <span className="m-file-card-icon">{icon}</span>
      <span className="m-file-card-texts">
        <span className="m-file-card-name">{name}</span>
        {meta && <span className="m-file-card-meta">{meta}</span>}
      </span>
    </button>
  )
}
