import type {
  ChatMessage,
  MessageImage,
  ToolExecution,
  ToolPathChange,
} from '@/foundation/records/chat-records'

const ARGUMENTS_LENGTH = 2_000
const RESULT_LENGTH = 400
const FILE_TEXT_LENGTH = 200
const TURN_CONTEXT_LENGTH = 2_000

/**
 * A message without its bulk, for a chat that nobody looks at; the message itself when it has none.
 * What is said stays whole, for nobody asks for it again, and so does what the server has not got.
 */
export function slimMessage(message: ChatMessage, isOnServer: boolean): ChatMessage {
  if (message.clientDelivery) return message

  const slimImage = (image: MessageImage) =>
    changed(image, { base64: isOnServer || image.ref || image.url ? '' : image.base64 })

  const slimTool = (tool: ToolExecution) =>
    changed(tool, {
      images: changedList(tool.images, slimImage),
      arguments: shortened(tool.arguments, ARGUMENTS_LENGTH),
      result: shortened(tool.result, RESULT_LENGTH),
      structuredPaths: changedList(tool.structuredPaths, slimPathChange),
    })

  const { turnContext } = message
  const isLongContext = typeof turnContext === 'string' && turnContext.length > TURN_CONTEXT_LENGTH
  return changed(message, {
    images: changedList(message.images, slimImage),
    toolExecutions: changedList(message.toolExecutions, slimTool),
    turnContext: isLongContext ? undefined : turnContext,
    toolCalls: undefined,
  })
}

function slimPathChange(change: ToolPathChange): ToolPathChange {
  return changed(change, {
    previousContent: shortened(change.previousContent, FILE_TEXT_LENGTH),
    contentAfter: shortened(change.contentAfter, FILE_TEXT_LENGTH),
  })
}

/**
 * A text that was shortened before stays as it is, else each release would find work to do. So does
 * what is no text: some servers give the arguments of a tool as an object.
 */
function shortened<Text extends string | undefined>(text: Text, length: number): Text | string {
  if (typeof text !== 'string' || text.length <= length) return text
  return `${text.slice(0, length)}…`
}

/** A copy with the changes, or the record itself when it already is so. */
function changed<Item extends object>(item: Item, changes: Partial<Item>): Item {
  const fields = Object.keys(changes) as (keyof Item)[]
  return fields.every((field) => item[field] === changes[field]) ? item : { ...item, ...changes }
}

function changedList<Item>(
  list: Item[] | undefined,
  change: (item: Item) => Item,
): Item[] | undefined {
  const items = list?.map(change)
  return items?.some((item, index) => item !== list?.[index]) ? items : list
}
