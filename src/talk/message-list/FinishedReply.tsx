import { useEffect, useState } from 'react'
import { lastPlainLine } from '@/engine/reply/plain-line'
import { useLatest } from '@/foundation/async/use-latest'
import { cutText } from '@/foundation/values/cut-text'

/** Long enough to be noticed; later it would only stand there as a copy of the reply. */
const STAY_MS = 2_000
/** The rest of a long reply is better read where it stands. */
const READ_OUT_CHARS = 1_000

interface FinishedReplyProps {
  messages: readonly { content: string }[]
  isStreaming: boolean
}

/** Has a reply read out to those who can't see it, once it is complete and not word by word. */
export function FinishedReply({ messages, isStreaming }: FinishedReplyProps) {
  const [text, setText] = useState('')
  const latestMessages = useLatest(messages)

  useEffect(() => {
    if (!isStreaming) return
    return () => {
      const text = lastPlainLine(latestMessages.current.slice(-1))
      setText(cutText(text, READ_OUT_CHARS))
    }
  }, [isStreaming, latestMessages])

  useEffect(() => {
    if (!text) return
    const timer = setTimeout(() => setText(''), STAY_MS)
    return () => clearTimeout(timer)
  }, [text])

  return (
    <p role="status" className="sr-only">
      {text}
    </p>
  )
}
