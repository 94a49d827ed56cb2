import { accountScopedKey } from '../records/account-scope'
import { readLocalJson, writeLocal } from '../state/local-store'
import { isRecord, nonEmptyTrimmed } from '../values/json-values'
import { isAutoModelId, withoutOnlinePrefix } from './model-choice'
import { type ModelCapabilities, parseReasoningEfforts } from './model-entries'

const EFFORT_HEADER = 'X-Orbel-Reasoning-Effort'

const EFFORT_LABELS = new Map([
  ['low', { en: 'Low', zh: '低' }],
  ['medium', { en: 'Medium', zh: '中' }],
  ['high', { en: 'High', zh: '高' }],
  ['xhigh', { en: 'Extra high', zh: '超高' }],
  ['max', { en: 'Max', zh: '超高' }],
  ['minimal', { en: 'Minimal', zh: '最低' }],
])

export interface ReasoningOptions {
  efforts: string[]
  defaultEffort: string
}

const storageKey = () => accountScopedKey('orbel_reasoning_effort_by_model')

/** The key under which a model's effort is kept; nothing for automatic models. */
export function reasoningModelKey(id: string | null | undefined): string | undefined {
  return id && !isAutoModelId(id) ? withoutOnlinePrefix(id) : undefined
}

/** The efforts that a model offers; nothing when there is nothing to choose. */
export function reasoningOptionsFor(
  id: string | null | undefined,
  capabilities: ModelCapabilities | undefined,
): ReasoningOptions | undefined {
  if (!reasoningModelKey(id) || capabilities?.supportsReasoning !== true) return undefined
  const efforts = parseReasoningEfforts(capabilities.reasoningEfforts) ?? []
  const defaultEffort = capabilities.defaultReasoningEffort?.trim()
  return defaultEffort && efforts.includes(defaultEffort) ? { efforts, defaultEffort } : undefined
}

/** The chosen effort of each model key. */
export function loadReasoningEfforts(): Record<string, string> {
  const stored = readLocalJson(storageKey())
  if (!isRecord(stored)) return {}
  return Object.fromEntries(
    Object.entries(stored).flatMap(([key, value]) => {
      const effort = nonEmptyTrimmed(value)
      return effort ? [[key, effort]] : []
    }),
  )
}

export function saveReasoningEffort(id: string | null | undefined, effort: string): void {
  const key = reasoningModelKey(id)
  if (!key || !effort.trim()) return
  writeLocal(storageKey(), JSON.stringify({ ...loadReasoningEfforts(), [key]: effort.trim() }))
}

/** The effort to use: the chosen one while the model offers it, else the model's own. */
export function resolveReasoningEffort(
  id: string | null | undefined,
  capabilities: ModelCapabilities | undefined,
): string | undefined {
  const options = reasoningOptionsFor(id, capabilities)
  const chosen = loadReasoningEfforts()[reasoningModelKey(id) ?? '']
  return chosen && options?.efforts.includes(chosen) ? chosen : options?.defaultEffort
}

export function reasoningEffortLabel(effort: string, language: 'en' | 'zh'): string {
  return EFFORT_LABELS.get(effort.trim().toLowerCase())?.[language] ?? effort
}

export function withReasoningEffortHeader(
  headers: Readonly<Record<string, string>>,
  effort: string | null | undefined,
): Record<string, string> {
  const name = effort?.trim()
  return name ? { ...headers, [EFFORT_HEADER]: name } : { ...headers }
}
