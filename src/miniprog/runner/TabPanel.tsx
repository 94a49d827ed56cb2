import type { KeyboardEvent, ReactNode } from 'react'
import { useQuestionGuard } from '@/foundation/layout/taps/use-question-guard'

interface TabPanelProps {
  label: string
  isLedByPage: boolean
  children: ReactNode
}

/**
 * What stands beside or in place of a program's page. A page can lead the user here amid quick taps: what
 * was meant for the page must give it no secret, nor end a task.
 */
export function TabPanel({ label, isLedByPage, children }: TabPanelProps) {
  const guard = useQuestionGuard(isLedByPage)
  const guardKeys = (event: KeyboardEvent) => {
    // Whoever only moves on gives nothing away.
    if (event.key !== 'Tab') guard?.(event)
  }
  return (
    <div
      className="m-runner-side"
      role="tabpanel"
      aria-label={label}
      // A list opens before the click, and takes keys without one.
      onMouseDownCapture={guard}
      onKeyDownCapture={guardKeys}
      onClickCapture={guard}
    >
      {children}
    </div>
  )
}
