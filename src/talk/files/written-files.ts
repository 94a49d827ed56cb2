import type { ChatMessage, ToolExecution, ToolPathChange } from '@/foundation/records/chat-records'
import { vaultBasename } from '@/vault/files/vault-paths'

/** A file that a reply wrote. */
export interface WrittenFile {
  /** What happened to it, and its name. */
  label: string
  path: string
  /** A note; else a file of the chat's workspace. */
  isVault: boolean
}

const WRITING_TOOLS = new Set([
  'file.write',
  'file_write',
  'workspace.write',
  'vault.write',
  'kb.write',
  'python.run',
])

const isFileWritingTool = (name: string): boolean => WRITING_TOOLS.has(name)

function filesWrittenByTool(message: ChatMessage): WrittenFile[] {
  if (message.role !== 'assistant') return []
  return (message.toolExecutions ?? [])
    .filter((tool) => tool.status === 'success' && isFileWritingTool(tool.toolName))
    .flatMap((tool) => (tool.structuredPaths ? knownChanges(tool) : fileNamedInText(tool)))
}

function knownChanges(tool: ToolExecution): WrittenFile[] {
  return (tool.structuredPaths ?? []).map((change) => {
    const isNew = change.previousContent === undefined
    const verb = change.diffUnavailable ? 'Wrote' : isNew ? 'Created' : 'Updated'
    return {
      label: `${verb} ${vaultBasename(change.path)}`,
      path: change.path,
      isVault: isVaultChange(tool, change),
    }
  })
}

const SAVED_TO = /Saved to (?:Workspace|Knowledge Vault|Vault|Notes):\s*(.+)$/i
const WROTE = /(?:Wrote \d+ chars to|Created|Updated)\s+(\S+)/i

/** Older records tell it only in words. */
function fileNamedInText(tool: ToolExecution): WrittenFile[] {
  const { summary = '', result = '' } = tool
  const named = SAVED_TO.exec(result)?.[1] ?? WROTE.exec(summary)?.[1] ?? ''
  const path = named
    .trim()
    .replace(/^['"]|['"]$/g, '')
    .replace(/^(workspace|vault)\//, '')
  if (!path) return []
  const isVault = isVaultChange(tool, {}) || /vault|notes/i.test(summary + result)
  return [{ label: `Wrote ${vaultBasename(path)}`, path, isVault }]
}

/** Every file once, as it was written first. */
export function collectWrittenFiles(messages: ChatMessage[] = []): WrittenFile[] {
  const files = new Map<string, WrittenFile>()
  for (const file of messages.flatMap(filesWrittenByTool)) {
    const key = `${file.isVault} ${file.path}`
    if (!files.has(key)) files.set(key, file)
  }
  return [...files.values()]
}

/**
 * Whether a tool changed a note. Servers may not say so of the file, and earlier versions stored a
 * "no" then; the tool tells it, too.
 */
export const isVaultChange = ({ toolName }: ToolExecution, change: Partial<ToolPathChange>) =>
  change.isVault || /^(vault|kb)\./.test(toolName)
