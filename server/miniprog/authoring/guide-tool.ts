import { readFileSync } from 'node:fs'
import { type AgentTool, parameterSchema } from '../../agent/agent-tool'

const GUIDE = readFileSync(new URL('./authors-guide.md', import.meta.url), 'utf8')

export const guideTool: AgentTool = {
  name: 'miniprog.guide',
  description: 'How to build a mini program. Read it before you write or change one.',
  parameters: parameterSchema({}),
  announce: () => "Reading the authors' guide",
  run: () => ({ text: GUIDE }),
}
