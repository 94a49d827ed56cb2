import { type ReactNode, useEffect, useRef } from 'react'
import { useQuestionGuard } from '@/foundation/layout/taps/use-question-guard'

interface TabPanelProps {
  label: string
  isLedByPage: boolean
  /** It has the place of the page. */
  coversPage: boolean
  children: ReactNode
}

/**
 * What stands beside or in place of a program's page. A page can lead the user here amid quick taps or a
 * word: what was meant for the page must give it no secret, nor end a task.
 */
export function TabPanel({ label, isLedByPage, coversPage, children }: TabPanelProps) {
  const panel = useRef<HTMLDivElement>(null)
  const guard = useQuestionGuard(isLedByPage)
  const takesKeys = isLedByPage && coversPage
  useEffect(() => {
    // They would still go to the page, unheard, until Tab leads them to a list here.
    if (takesKeys) panel.current?.focus({ preventScroll: true })
  }, [takesKeys])
  return (
    <div
      ref={panel}
      className="m-runner-side"
      role="tabpanel"
      aria-label={label}
      tabIndex={-1}
      {...guard}
    >
      {children}
    </div>
  )
}
