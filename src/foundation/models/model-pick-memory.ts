import { accountScopedKey } from '../records/account-scope'
import { readLocal, readLocalJson, writeLocal } from '../state/local-store'
import { MODEL_PICK_HISTORY_LENGTH, type ModelPickMemory, repeatedPick } from './model-choice'

const rememberedKey = () => accountScopedKey('orbel_remembered_model_id')
const historyKey = () => accountScopedKey('orbel_recent_model_history')

export function loadModelMemory(): ModelPickMemory {
  const savedModelId = readLocal(rememberedKey())
  const history = readLocalJson(historyKey())
  return {
    ...(savedModelId && { savedModelId }),
    ...(Array.isArray(history) && { recentHistory: history }),
  }
}

/** Three picks of one model in a row make it the remembered one. */
export function recordModelPick(id: string): ModelPickMemory {
  const recentHistory = [...(loadModelMemory().recentHistory ?? []), id].slice(
    -MODEL_PICK_HISTORY_LENGTH,
  )
  if (!writeLocal(historyKey(), JSON.stringify(recentHistory))) return { recentHistory: [id] }
  if (repeatedPick(recentHistory) !== id) return { recentHistory }
  writeLocal(rememberedKey(), id)
  return { savedModelId: id, recentHistory }
}
