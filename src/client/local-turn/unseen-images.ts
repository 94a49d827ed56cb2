import {
  findModelByName,
  type ModelEntry,
  modelLacksVision,
} from '@/foundation/models/model-entries'
import type { SendChatRequest } from '../turns/send-chat'

/** A model without vision would answer as if nothing had been shown to it. */
export function refuseUnseenImages(
  models: readonly ModelEntry[],
  { images, modelId = 'auto' }: SendChatRequest,
): void {
  if (images?.length && modelLacksVision(modelId, findModelByName(models, modelId))) {
    throw new Error('当前模型不支持图片，请切换模型后重试')
  }
}
