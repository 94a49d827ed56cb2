import { useEffect, useLayoutEffect, useRef, useState } from 'react'
import { useI18n } from '@/foundation/i18n/I18nProvider'
import { scrolledByKeys } from '@/foundation/layout/keys-scroll'
import { IconBulb, IconChevronDown } from '@/foundation/widgets/icons'
import './thinking-box.css'

const SHOWN_CHARACTERS = 3000

interface ThinkingBoxProps {
  thinking?: string
  /** What is still being thought. */
  partial?: string
  /** By default, whether there is something partial. */
  isStreaming?: boolean
}

/** The reasoning behind a reply: dots while it runs, and its text for those who open it. */
export function ThinkingBox({ thinking, partial, isStreaming }: ThinkingBoxProps) {
  const { t } = useI18n()
  const [isExpanded, setIsExpanded] = useState(false)
  const isActive = isStreaming ?? Boolean(partial)
  const [wasActive, setWasActive] = useState(isActive)
  if (wasActive !== isActive) {
    setWasActive(isActive)
    if (isActive) setIsExpanded(false)
  }

  const text = [thinking, partial].filter(Boolean).join('\n\n')
  if (isActive && !isExpanded) {
    return (
      <button
        type="button"
        className="m-typing m-beside-face"
        disabled={!text}
        aria-label={t('orbels.typing')}
        onClick={() => setIsExpanded(true)}
      >
        <span className="m-typing-dots" />
        {text && <IconChevronDown size={14} />}
      </button>
    )
  }
  if (!text) return null

  const shown =
    text.length > SHOWN_CHARACTERS
      ? `… ${t('chat.thinking.truncated')} …\n\n${text.slice(-SHOWN_CHARACTERS)}`
      : text
  return (
    <div className="m-thinking m-beside-face">
      <button
        type="button"
        className="m-quiet-toggle"
        aria-expanded={isExpanded}
        onClick={() => setIsExpanded(!isExpanded)}
      >
        <IconBulb size={15} />
        {t(isActive ? 'chat.thinking.active' : 'chat.thinking.done')}
        <IconChevronDown size={14} />
      </button>
      {isExpanded && <ThinkingText text={shown} isGrowing={isActive} />}
    </div>
  )
}

function ThinkingText({ text, isGrowing }: { text: string; isGrowing: boolean }) {
  const block = useRef<HTMLPreElement>(null)
  useEffect(() => scrolledByKeys(block.current), [])
  // biome-ignore lint/correctness/useExhaustiveDependencies: the newest thought stays in sight
  useLayoutEffect(() => {
    if (isGrowing && block.current) block.current.scrollTop = block.current.scrollHeight
  }, [text, isGrowing])
  return (
    <pre ref={block} className="m-thinking-text">
      {text}
    </pre>
  )
}
