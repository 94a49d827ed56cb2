import type { ToolExecution, TurnArtifact } from '@/foundation/records/chat-records'
import { readToolExecution } from '@/foundation/records/message-reader'
import { asText, finiteNumber } from '@/foundation/values/json-values'
import { listOf, nonEmptyText, orElse, recordReader } from '@/foundation/values/record-reader'

/** The tool run that an event names. Its result never travels in events. */
export function normalizeToolExecution(value: unknown): ToolExecution | undefined {
  const tool = readToolExecution(value)
  return tool && { ...tool, result: undefined }
}

/** The valid ones of a list; nothing when there is no list. */
export const normalizeToolExecutions = listOf(normalizeToolExecution)

export const normalizeTurnArtifact = recordReader<TurnArtifact>(
  {
    id: nonEmptyText,
    path: nonEmptyText,
    ref: nonEmptyText,
    mimeType: orElse(asText, 'application/octet-stream'),
    bytes: orElse(finiteNumber, 0),
    source: orElse(asText, 'unknown'),
    createdAt: orElse(asText, ''),
    updatedAt: orElse(asText, ''),
  },
  {},
)
