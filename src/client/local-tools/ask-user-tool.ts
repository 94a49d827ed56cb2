import { errorText } from '@/foundation/async/error-text'
import {
  formatAskAnswersForModel,
  parseAskUserQuestions,
} from '@/foundation/records/ask-user-questions'
import type { JsonObject } from '@/foundation/values/json-values'
import type { LocalParts } from '../local-turn/local-parts'
import type { LocalTurnToken } from '../turns/running-turns'
import { failedTool, type ToolOutcome } from './tool-outcomes'

const TOOL_NAME = 'ask.user'

/** Puts questions to the user and waits. A stop of the turn counts as no answer. */
export async function askUser(
  { askUserStore }: Pick<LocalParts, 'askUserStore'>,
  { sessionId, abort: { signal } }: LocalTurnToken,
  args: JsonObject,
): Promise<ToolOutcome> {
  try {
    const questions = parseAskUserQuestions(args)
    if (signal.aborted) throw new Error('Cancelled')
    const { request, promise } = askUserStore.requestAnswers(sessionId, questions)
    const cancel = () =>
      askUserStore.respond({ requestId: request.id, cancelled: true, answers: [] })
    signal.addEventListener('abort', cancel)
    const response = await promise
    signal.removeEventListener('abort', cancel)

    if (response.cancelled) {
      return failedTool(TOOL_NAME, 'User cancelled the question.', '询问已取消')
    }
    const answers = response.answers.filter(
      ({ selectedOptionIds, otherText }) => selectedOptionIds.length > 0 || otherText?.trim(),
    )
    return {
      toolName: TOOL_NAME,
      status: 'success',
      summary: `用户已回答（${answers.length} 题）`,
      result: formatAskAnswersForModel(answers),
    }
  } catch (error) {
    return failedTool(TOOL_NAME, errorText(error), '询问失败')
  }
}
