import { errorText } from '@/foundation/async/error-text'
import type { AskUserAnswer } from '@/foundation/records/chat-records'
import { isRefusal } from '../link/harness-errors'
import type { HarnessPromptAnswer, PermissionDecision } from '../link/harness-records'
import type { ComputerCore, ComputerState } from '../screen/computer-core'
import { reopenSession } from './follow-session'
import { currentTurnId } from './reply-state'

/** What the computer waits for, and the user's answers. */
export function createPrompts({ store, harness }: Pick<ComputerCore, 'store' | 'harness'>) {
  /** The question is gone at once; it comes back when the answer did not arrive: the reply waits. */
  async function respond(
    answer: HarnessPromptAnswer,
    asked: Pick<ComputerState, 'permission'> | Pick<ComputerState, 'question'>,
  ) {
    const { requestId, sessionId } = answer
    store.set(({ answeredPrompts }) => ({ answeredPrompts: [...answeredPrompts, requestId] }))
    try {
      await harness.respondPrompt(answer)
    } catch (error) {
      // Answered from another phone, or by a try of this one that got no reply.
      if (isRefusal(error) && error.code === 'not_found') return
      store.set(({ answeredPrompts }) => ({
        answeredPrompts: answeredPrompts.filter((id) => id !== requestId),
      }))
      if (store.get().openSessionId !== sessionId) return
      store.set({ ...asked, errorText: errorText(error) })
      // It may have arrived all the same.
      await reopenSession({ store, harness }, sessionId)
    }
  }

  return {
    answerPermission(decision: PermissionDecision, pathScope?: string) {
      const { permission, openSessionId } = store.get()
      if (!permission || !openSessionId) return
      const { turnId, request } = permission
      store.set({ permission: null })
      void respond(
        {
          sessionId: openSessionId,
          turnId,
          kind: 'permission',
          requestId: request.id,
          permission: { requestId: request.id, decision, ...(pathScope && { pathScope }) },
        },
        { permission },
      )
    },

    /** Null dismisses the question. */
    answerQuestion(answers: AskUserAnswer[] | null) {
      const { question, view } = store.get()
      if (!question || !view) return
      const { id: requestId } = question
      store.set({ question: null })
      void respond(
        {
          sessionId: view.session.id,
          turnId: currentTurnId(view) ?? '',
          kind: 'ask-user',
          requestId,
          askUser: answers ? { requestId, answers } : { requestId, cancelled: true, answers: [] },
        },
        { question },
      )
    },
  }
}
