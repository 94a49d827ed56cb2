import type { SessionLightKind } from './session-light-kind'

const LABELS: Record<SessionLightKind, string> = {
  running: 'In progress',
  done: 'Finished (unread)',
  error: 'Finished with error (unread)',
}

export function SessionLight({ kind }: { kind?: SessionLightKind }) {
  if (!kind) return null
  return (
    <span
      role="img"
      className={`m-session-light is-${kind}`}
      aria-label={LABELS[kind]}
      title={LABELS[kind]}
    />
  )
}
