import { useState } from 'react'
import { MemoryCardApiError, type MemoryCardEvent } from '@/api/memory/memory-cards'
import { useClient } from '@/client/ClientProvider'
import { ask } from '@/foundation/ask'
import { useI18n } from '@/foundation/i18n/I18nProvider'
import type { Translate } from '@/foundation/i18n/translate'
import { cutText } from '@/foundation/values/cut-text'
import { IconBrain } from '@/foundation/widgets/icons'
import { memoryActionLabel } from './memory-card-labels'
import './memory-cards.css'

const SAMPLE_LENGTH = 80

type Outcome = 'undone' | 'nothing' | 'failed'

interface TurnMemoryUndoChipProps {
  sessionId: string
  messageId: string
}

/** Under a reply during which the orbel changed what it remembers: shows that, and takes it back. */
export function TurnMemoryUndoChip({ sessionId, messageId }: TurnMemoryUndoChipProps) {
  const { t } = useI18n()
  const client = useClient()
  const [events, setEvents] = useState<MemoryCardEvent[] | null>(null)
  const [isOpen, setIsOpen] = useState(false)
  const [viewFailed, setViewFailed] = useState(false)
  const [busy, setBusy] = useState(false)
  const [outcome, setOutcome] = useState<Outcome | null>(null)

  async function load(): Promise<MemoryCardEvent[]> {
    const loaded = events ?? (await client.listMemoryCardTurnEvents(sessionId, messageId))
    setEvents(loaded)
    return loaded
  }

  async function view(): Promise<void> {
    setViewFailed(false)
    try {
      await load()
      setIsOpen(true)
    } catch {
      setViewFailed(true)
    }
  }

  async function undoAll(changes: MemoryCardEvent[]): Promise<Outcome> {
    let outcome: Outcome = 'nothing'
    // The newest change of a card first: an older one can't be undone below it.
    for (const { id, undoable } of [...changes].reverse()) {
      if (!undoable) continue
      try {
        await client.undoMemoryCardEvent(id)
        outcome = 'undone'
      } catch (error) {
        if (outcome === 'nothing' && !isRefusal(error)) outcome = 'failed'
      }
    }
    return outcome
  }

  async function undo(): Promise<void> {
    setBusy(true)
    const known = await load().catch(() => [])
    if (!(await ask(undoQuestion(t, known)))) return setBusy(false)
    setIsOpen(false)
    setOutcome(await load().then(undoAll, (): Outcome => 'failed'))
  }

  if (outcome) {
    return (
      <p role="status" className="m-memory-chip">
        {t(`memory_cards.chip.${outcome}`)}
      </p>
    )
  }
  return (
    <div className="m-memory-chip">
      <IconBrain size={18} />
      <span className="m-memory-chip-title">{t('memory_cards.chip.title')}</span>
      <button
        type="button"
        className="m-button is-small is-quiet"
        aria-expanded={isOpen}
        disabled={busy}
        onClick={() => (isOpen ? setIsOpen(false) : void view())}
      >
        {t(isOpen ? 'memory_cards.chip.hide' : 'memory_cards.chip.view')}
      </button>
      <button
        type="button"
        className="m-button is-small is-quiet"
        disabled={busy}
        onClick={() => void undo()}
      >
        {t('memory_cards.chip.undo')}
      </button>
      {viewFailed && <p role="alert">{t('memory_cards.chip.view_failed')}</p>}
      {isOpen && events && <TurnChanges events={events} />}
    </div>
  )
}

/** The change was overwritten meanwhile. After any other failure it still stands. */
const isRefusal = (error: unknown): boolean =>
  error instanceof MemoryCardApiError && error.status >= 400 && error.status < 500

function TurnChanges({ events }: { events: MemoryCardEvent[] }) {
  const { t } = useI18n()
  if (events.length === 0) return <p>{t('memory_cards.chip.view_empty')}</p>
  return (
    <ul>
      {events.map((event) => (
        <li key={event.id}>
          <span>{memoryActionLabel(t, event)}</span> {event.content || '—'}
          {!event.undoable && <span> ({t('memory_cards.chip.not_undoable')})</span>}
        </li>
      ))}
    </ul>
  )
}

/** Names one of the changes that will go. */
function undoQuestion(t: Translate, events: MemoryCardEvent[]): string {
  const undoable = events.filter((event) => event.undoable)
  const count = undoable.length || events.length || 1
  const content = (undoable[0] ?? events[0])?.content
  const detail = content
    ? t('memory_cards.chip.undo_confirm_detail', { count, sample: cutText(content, SAMPLE_LENGTH) })
    : t('memory_cards.chip.undo_confirm_generic', { count })
  return `${t('memory_cards.chip.undo_confirm')}\n\n${detail}`
}
