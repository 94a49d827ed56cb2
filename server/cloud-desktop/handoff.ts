/*
 * Gives agents a tool that asks the user to do something on a screen and waits for the answer. The
 * request travels as a question with two options and room for a note, and a handoff part adds the
 * screen and the time at which it expires. run holds that question on the agent's turn, then turns
 * the answer into a sentence the agent can read.
 */
import { randomUUID } from 'node:crypto'
import {
  HANDOFF_COMPLETED,
  HANDOFF_DECLINED,
  HANDOFF_QUESTION_ID,
} from '@/foundation/records/ask-user-questions'
import { asText } from '@/foundation/values/json-values'
import type { AgentTool } from '../agent/agent-tool'
import { requiredText } from '../core/request-body'
import type { ServerCore } from '../core/server-core'

const TIME_LIMIT_MS = 10 * 60_000

/** Lets an agent hand its computer to the user, for what only the user can do. */
export const handoffTool = ({ questions }: Pick<ServerCore, 'questions'>): AgentTool => ({
  name: 'desktop.handoff',
  description:
    'Ask the user to do something on the cloud computer that you cannot, such as signing in to a site. Waits until they hand it back.',
  parameters: {
    type: 'object',
    required: ['reason'],
    properties: {
      reason: { type: 'string', description: 'What to do, in a few words' },
      instructions: { type: 'string' },
      screenId: { type: 'string', description: '1 unless told otherwise' },
    },
  },
  announce: (args) => asText(args.reason),
  async run(args, { turn, signal }) {
    // The question is held on a turn, so a run without one fails at once instead of waiting for an
    // answer.
    if (!turn) throw new Error('Nobody is there to take over: this runs in the background.')
    const reason = requiredText(args, 'reason')
    const option = (id: string, label: string) => ({ id, label })
    const answer = await questions.hold(
      turn,
      {
        id: randomUUID(),
        createdAt: new Date().toISOString(),
        questions: [
          {
            id: HANDOFF_QUESTION_ID,
            prompt: reason,
            options: [option(HANDOFF_COMPLETED, 'Done'), option(HANDOFF_DECLINED, 'Declined')],
            allowMultiple: false,
            allowOther: true,
          },
        ],
        handoff: {
          reason,
          instructions: asText(args.instructions),
          screenId: asText(args.screenId) ?? '1',
          expiresAt: new Date(Date.now() + TIME_LIMIT_MS).toISOString(),
        },
      },
      signal,
    )
    // An answer without an answers field, or with an empty list, leaves given undefined and is
    // told as not done. A note without the 'Done' option also counts as not done, but its text is
    // still passed on to the agent.
    const [given] = 'answers' in answer ? answer.answers : []
    const isDone = given?.selectedOptionIds.includes(HANDOFF_COMPLETED)
    const note = given?.otherText ? ` They say: ${given.otherText}` : ''
    return { text: `${isDone ? 'The user has done it.' : 'The user could not do it.'}${note}` }
  },
})
