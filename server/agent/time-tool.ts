import {
  TIME_NOW_TOOL_DESCRIPTION,
  TIME_NOW_TOOL_NAME,
  timeNowResult,
} from '@/foundation/models/time-for-model'
import type { AgentTool } from './agent-tool'

export const timeTool: AgentTool = {
  name: TIME_NOW_TOOL_NAME,
  description: TIME_NOW_TOOL_DESCRIPTION,
  parameters: { type: 'object', properties: {} },
  run: (_, { account }) => timeNowResult(new Date(), account.timezone),
}
