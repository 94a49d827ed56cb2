import { useLayoutEffect, useMemo, useRef, useSyncExternalStore } from 'react'
import type { MobileClient } from '@/client/mobile-client'
import { alertUser } from '@/foundation/ask'
import { useLatest } from '@/foundation/async/use-latest'
import {
  isAutoModelId,
  resolveModelChoice,
  resolveSessionModel,
} from '@/foundation/models/model-choice'
import {
  findModelByName,
  type ModelEntry,
  modelLacksVision,
} from '@/foundation/models/model-entries'
import { loadModelMemory, recordModelPick } from '@/foundation/models/model-pick-memory'
import {
  reasoningOptionsFor,
  resolveReasoningEffort,
  saveReasoningEffort,
} from '@/foundation/models/reasoning-effort'
import type { ChatMessage } from '@/foundation/records/chat-records'
import type { ComposerStore } from './composer-state'

const AUTO: ModelEntry = { name: 'auto', multiplier: 1 }

/** The open chat, as far as its model depends on it. Without one, all are undefined. */
export interface ModelChat {
  id?: string
  cloudChat?: boolean
  modelId?: string
  canChooseModel: boolean
  readMessages: () => ChatMessage[]
}

export interface ModelChoiceHandlers {
  canChooseModel: boolean
  /** With an automatic one. The same list while nothing in it changes. */
  models: ModelEntry[]
  pickModel: (modelId: string) => void
  pickEffort: (effort: string) => void
  /** What goes with a message: nothing where the chat's own model is to answer. */
  modelForSend: (modelId?: string) => { modelId?: string; reasoningEffort?: string }
  /** Tells the user when the model can't see images. */
  checkVisionSupport: (modelId?: string) => boolean
}

export function useModelChoice(
  client: MobileClient,
  store: ComposerStore,
  chat: ModelChat,
): ModelChoiceHandlers {
  const models = useOfferedModels(client)
  const latestChat = useLatest(chat)
  const { id, cloudChat, modelId, canChooseModel } = chat
  const pickedForNewChat = useRef<string>(undefined)

  const entryOf = (modelId: string) => findModelByName(models, modelId)
  const effortOf = (modelId: string) =>
    resolveReasoningEffort(modelId, entryOf(modelId)?.capabilities)
  const choose = (modelId: string) => store.set({ modelId, effort: effortOf(modelId) })

  // biome-ignore lint/correctness/useExhaustiveDependencies: chosen anew for another chat or list
  useLayoutEffect(() => {
    const choices = models.map(({ name }) => ({ id: name }))
    const memory = loadModelMemory()
    const messages = latestChat.current.readMessages()
    if (id) pickedForNewChat.current = undefined
    const resolved = id
      ? resolveSessionModel(choices, { cloudChat, modelId, messages }, memory)
      : resolveModelChoice(choices, pickedForNewChat.current, memory)
    choose((canChooseModel && resolved) || AUTO.name)
    if (!canChooseModel && store.get().opened === 'models') store.set({ opened: null })
  }, [models, id, cloudChat, modelId, canChooseModel])

  return {
    canChooseModel,
    models,
    pickModel(modelId) {
      choose(modelId)
      if (!latestChat.current.id) pickedForNewChat.current = modelId
      recordModelPick(modelId)
      // Where the model can think harder, the user goes on to say how hard.
      if (!reasoningOptionsFor(modelId, entryOf(modelId)?.capabilities)) store.set({ opened: null })
    },
    pickEffort(effort) {
      const { modelId } = store.get()
      saveReasoningEffort(modelId, effort)
      store.set({ effort, opened: null })
    },
    modelForSend(modelId = store.get().modelId) {
      if (!latestChat.current.canChooseModel) return {}
      const reasoningEffort = effortOf(modelId)
      return {
        modelId: isAutoModelId(modelId) ? AUTO.name : modelId,
        ...(reasoningEffort && { reasoningEffort }),
      }
    },
    checkVisionSupport(modelId = store.get().modelId) {
      if (!modelLacksVision(modelId, entryOf(modelId))) return true
      void alertUser('当前模型不支持图片，请切换模型后重试')
      return false
    },
  }
}

function useOfferedModels(client: MobileClient): ModelEntry[] {
  const content = useSyncExternalStore(client.onAuthStateChanged, () =>
    JSON.stringify(client.getAvailableModels()),
  )
  return useMemo(() => {
    const offered: ModelEntry[] = JSON.parse(content)
    return offered.some(({ name }) => isAutoModelId(name)) ? offered : [AUTO, ...offered]
  }, [content])
}
