import type { ImCapabilities } from '@/api/connectors/im-connectors'
import { isPrivateTool } from '../agent/agent-tool'
import type { Chat } from '../chats/record'
import type { Channels } from './channels'

const READING_TOOLS = ['vault.list', 'vault.read', 'vault.search']

const VAULT_TOOLS: Record<ImCapabilities['vault'], string[]> = {
  off: [],
  read: READING_TOOLS,
  write: [...READING_TOOLS, 'vault.write', 'vault.edit', 'vault.restore'],
}

/** On a board nobody is there to answer. */
const ASKS_THE_USER = /^(ask|secret|desktop)\./

/**
 * What the app tells of each channel: in groups and on boards others write too, and an orbel has nothing
 * of its owner there. In a messenger of their own it looks into their notes as far as they have set.
 */
export function hasToolInChannel(
  toolName: string,
  { id, lane }: Pick<Chat, 'id' | 'lane'>,
  channels: Pick<Channels, 'wechat' | 'feishu'> | undefined,
): boolean {
  if (lane === 'paperclip' && ASKS_THE_USER.test(toolName)) return false
  if (!isPrivateTool(toolName)) return true
  const own = [channels?.wechat, channels?.feishu].find((messenger) => messenger?.sessionId === id)
  if (!own) return false
  const isVaultTool = VAULT_TOOLS[own.capabilities.vault].includes(toolName)
  return isVaultTool || /^(chats|reminder)\.|^memory\.read$/.test(toolName)
}
