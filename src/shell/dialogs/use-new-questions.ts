import { useEffect } from 'react'
import { useClient } from '@/client/ClientProvider'

/** Calls the user for each question that an agent begins to wait for. */
export function useNewQuestions(call: () => void): void {
  const { pendingQuestions } = useClient()
  useEffect(() => {
    let known = pendingQuestions.get().requests
    return pendingQuestions.subscribe(() => {
      const before = known
      known = pendingQuestions.get().requests
      if (known.some((request) => !before.includes(request))) call()
    })
  }, [call, pendingQuestions])
}
