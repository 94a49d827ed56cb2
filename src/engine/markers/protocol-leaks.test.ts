import { expect, test } from 'vitest'
import { detectProtocolLeaks } from './protocol-leaks'

test('tool markup that is none of ours is reported by name, in a fixed order', () => {
  const text = '<orbel-tool-result id="1"> [TOOL_CALL]\nx\n[/TOOL_CALL] <|FunctionCallEnd|>'
  expect(detectProtocolLeaks(text)).toEqual(['[TOOL_CALL]', 'FunctionCall', 'orbel-tool-result'])
  expect(detectProtocolLeaks('Use <tool_call> like this; <orbel-tool-results>')).toBeUndefined()
})
