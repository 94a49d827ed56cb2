import { useI18n } from '@/foundation/i18n/I18nProvider'
import type { MessageReaction } from '@/foundation/records/chat-records'
import './reactions.css'

interface ReactionChipsProps {
  reactions?: MessageReaction[]
  /** Absent where the user may only look. */
  onToggle?: (emoji: string, on: boolean) => void
}

/** The emojis on a message, each with who gave it. */
export function ReactionChips({ reactions = [], onToggle }: ReactionChipsProps) {
  const { t } = useI18n()
  if (reactions.length === 0) return null
  const emojis = [...new Set(reactions.map(({ emoji }) => emoji))]
  const isBy = (who: MessageReaction['by'], wanted: string) =>
    reactions.some(({ by, emoji }) => by === who && emoji === wanted)

  return (
    <div className="m-reactions">
      {emojis.map((emoji) => {
        const isMine = isBy('user', emoji)
        const isAgents = isBy('assistant', emoji)
        const who = [isMine && t('chat.reaction.by_you'), isAgents && t('chat.reaction.by_agent')]
        return (
          <button
            key={emoji}
            type="button"
            className="m-reaction"
            aria-pressed={isMine}
            title={who.filter(Boolean).join(' · ')}
            disabled={!onToggle}
            onClick={() => onToggle?.(emoji, !isMine)}
          >
            {emoji}
            {isMine && isAgents && <span className="m-reaction-count">2</span>}
          </button>
        )
      })}
    </div>
  )
}
