import { useEffect } from 'react'
import { useClient } from '@/client/ClientProvider'

/** Calls the user to the chats for each question that an agent begins to wait for there. */
export function useNewQuestions(call: () => void): void {
  const client = useClient()
  useEffect(() => {
    const { pendingQuestions } = client
    /** A program's task has its question beside the program, and no place among the chats. */
    const isOfTask = ({ sessionId }: { sessionId: string }) =>
      client.getSessionSync(sessionId)?.miniprogTask === true
    let known = pendingQuestions.get().requests
    return pendingQuestions.subscribe(() => {
      const before = known
      known = pendingQuestions.get().requests
      if (known.some((request) => !before.includes(request) && !isOfTask(request))) call()
    })
  }, [call, client])
}
