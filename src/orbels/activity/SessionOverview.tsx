import type { ReactNode } from 'react'
import type { SessionDetail } from '@/client/chats/session-records'
import { useI18n } from '@/foundation/i18n/I18nProvider'
import { toEpochMs } from '@/foundation/records/session-times'
import { useNow } from '@/foundation/time/use-now'
import { useTimeFormat } from '@/foundation/time/use-time-format'
import { IconButton } from '@/foundation/widgets/IconButton'
import { IconChevronRight } from '@/foundation/widgets/icons'
import {
  FIGURE_MOOD_LABELS,
  type FigurePresence,
  MOOD_STATUS_CLASSES,
} from '../faces/figure/figure-mood'
import './activity.css'
import { formatCreditAmount, formatKnownSince, formatSessionAge } from './overview-figures'

const MINUTE_MS = 60_000

interface SessionOverviewProps {
  session: Pick<
    SessionDetail,
    'title' | 'createdAt' | 'messages' | 'messageCount' | 'hasOlderMessages'
  >
  name: string
  avatar: ReactNode
  badge?: string
  presence: FigurePresence
  /** Says more than the presence, such as that the orbel dreams. */
  statusLabel?: string
  details?: string[]
  /** When the user met the orbel; without it, the age of the chat counts. */
  knownSince?: string
  /** Absent while it isn't known. */
  artifactCount?: number
  onOpenDetails?: () => void
}

/** Who works in a chat, for how long, and what came of it. */
export function SessionOverview({
  session,
  name,
  avatar,
  badge,
  presence,
  statusLabel,
  details = [],
  knownSince,
  artifactCount,
  onOpenDetails,
}: SessionOverviewProps) {
  const { t } = useI18n()
  const { locale } = useTimeFormat()
  const { messages, messageCount = 0 } = session
  const title = session.title.trim()
  const status = statusLabel ?? FIGURE_MOOD_LABELS[presence.state][locale]
  return (
    <section className="m-card m-session-overview" aria-label={t('panel.overview.aria')}>
      <div className="m-session-overview-head">
        {avatar}
        <div>
          <p className="m-session-overview-name" title={name}>
            <span>{name}</span>
            {badge && <span className="m-tag">{badge}</span>}
          </p>
          <p className={`m-session-overview-status is-${MOOD_STATUS_CLASSES[presence.state]}`}>
            {[status, ...details].join(' · ')}
          </p>
        </div>
        {onOpenDetails && (
          <IconButton label={t('orbels.details')} onClick={onOpenDetails}>
            <IconChevronRight size={20} />
          </IconButton>
        )}
      </div>
      {title && title !== name && <p className="m-session-overview-title">{title}</p>}
      <dl className="m-session-overview-figures">
        <Beginning createdAt={session.createdAt} knownSince={knownSince} />
        <Figure label={t('panel.overview.messages')}>
          {Math.max(messageCount, messages.length)}
        </Figure>
        <Credits session={session} />
        <Figure label={t('panel.overview.artifacts')}>{artifactCount ?? '—'}</Figure>
      </dl>
    </section>
  )
}

interface FigureProps {
  label: string
  title?: string
  children: ReactNode
}

const Figure = ({ label, title, children }: FigureProps) => (
  <div title={title}>
    <dt>{label}</dt>
    <dd>{children}</dd>
  </div>
)

function Beginning({ createdAt, knownSince }: { createdAt: string; knownSince?: string }) {
  const { t } = useI18n()
  const format = useTimeFormat()
  const now = useNow(MINUTE_MS)
  if (knownSince) {
    return (
      <Figure label={t('panel.overview.known_since')} title={format.dateTime(knownSince)}>
        {formatKnownSince(knownSince, format.locale)}
      </Figure>
    )
  }
  const begin = toEpochMs(createdAt)
  return (
    <Figure label={t('panel.overview.age')} title={format.dateTime(createdAt)}>
      {begin ? formatSessionAge(now - begin, format.locale) : '—'}
    </Figure>
  )
}

function Credits({ session }: Pick<SessionOverviewProps, 'session'>) {
  const { t } = useI18n()
  const { messages, hasOlderMessages } = session
  const sum = messages.reduce((total, { consumedCredits = 0 }) => total + consumedCredits, 0)
  return (
    <Figure
      label={t('panel.overview.credits')}
      title={hasOlderMessages ? t('panel.overview.credits_partial') : undefined}
    >
      {sum > 0 ? (hasOlderMessages ? '≥' : '') + formatCreditAmount(sum) : '—'}
    </Figure>
  )
}
