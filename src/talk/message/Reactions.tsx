import { useEffect, useRef, useState } from 'react'
import { useI18n } from '@/foundation/i18n/I18nProvider'
import type { MessageReaction } from '@/foundation/records/chat-records'
import { REACTION_EMOJIS } from '@/foundation/records/message-reactions'
import { iconSvgProps } from '@/foundation/widgets/icons'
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

interface ReactionPickerProps {
  onPick: (emoji: string) => void
  className?: string
  iconSize?: number
}

/** A button that offers emojis to react with. */
export function ReactionPicker({ onPick, className, iconSize = 14 }: ReactionPickerProps) {
  const { t } = useI18n()
  const picker = useRef<HTMLSpanElement>(null)
  const [isOpen, setIsOpen] = useState(false)

  useEffect(() => {
    if (!isOpen) return
    const stop = new AbortController()
    document.addEventListener(
      'pointerdown',
      ({ target }) => {
        if (!(target instanceof Node && picker.current?.contains(target))) setIsOpen(false)
      },
      { capture: true, signal: stop.signal },
    )
    document.addEventListener('keydown', ({ key }) => key === 'Escape' && setIsOpen(false), stop)
    return () => stop.abort()
  }, [isOpen])

  return (
    <span ref={picker} className="m-reaction-picker">
      <button
        type="button"
        className={className}
        aria-label={t('chat.reaction.add')}
        title={t('chat.reaction.add')}
        aria-haspopup="menu"
        aria-expanded={isOpen}
        onClick={() => setIsOpen(!isOpen)}
      >
        <SmileyIcon size={iconSize} />
      </button>
      {isOpen && (
        <span className="m-reaction-palette" role="menu">
          {REACTION_EMOJIS.map((emoji) => (
            <button
              key={emoji}
              type="button"
              role="menuitem"
              onClick={() => {
                setIsOpen(false)
                onPick(emoji)
              }}
            >
              {emoji}
            </button>
          ))}
        </span>
      )}
    </span>
  )
}

const SmileyIcon = ({ size }: { size: number }) => (
  <svg aria-hidden="true" {...iconSvgProps(size, { strokeWidth: 1.8 })}>
    <path d="M12 3a9 9 0 1 0 0 18 9 9 0 0 0 0-18ZM8.25 14.25a4.75 4.75 0 0 0 7.5 0M9 9.5h.01M15 9.5h.01" />
  </svg>
)
