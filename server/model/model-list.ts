import { type JsonObject, nonEmptyTrimmed } from '@/foundation/values/json-values'
import type { Settings } from '../settings'

const SCRIPT = 'orbel-script'

export const modelName = ({ model }: Settings): string => model?.name ?? SCRIPT

/** What the app's model picker offers; only names that begin `online:` serve cloud chats. */
export function modelList(settings: Settings) {
  const capabilities = settings.model
    ? { supportsTools: true }
    : {
        supportsTools: true,
        supportsVision: true,
        supportsReasoning: true,
        reasoningEfforts: ['low', 'high'],
        defaultReasoningEffort: 'low',
        contextWindow: 128_000,
      }
  return [
    { name: 'online:auto', multiplier: 1, capabilities },
    { name: `online:${modelName(settings)}`, multiplier: 1, capabilities },
  ]
}

/** The model that the user has picked for a message, as its chat keeps it. */
export function pickedModel(message: JsonObject): string {
  const modelId = nonEmptyTrimmed(message.modelId)
  return !modelId || modelId === 'auto' ? 'auto' : `online:${modelId}`
}
