import type { ReactNode } from 'react'
import { useQuestionGuard } from '@/foundation/layout/taps/use-question-guard'

interface TabPanelProps {
  label: string
  isLedByPage: boolean
  children: ReactNode
}

/**
 * What stands beside or in place of a program's page. A page can lead the user here amid quick taps or a
 * word: what was meant for the page must give it no secret, nor end a task.
 */
export function TabPanel({ label, isLedByPage, children }: TabPanelProps) {
  const guard = useQuestionGuard(isLedByPage)
  return (
    <div className="m-runner-side" role="tabpanel" aria-label={label} {...guard}>
      {children}
    </div>
  )
}
