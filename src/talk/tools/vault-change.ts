import type { ToolExecution, ToolPathChange } from '@/foundation/records/chat-records'

/** Whether a tool changed a note. Servers may not say so of the file; then the tool tells it. */
export const isVaultChange = ({ toolName }: ToolExecution, change: Partial<ToolPathChange>) =>
  change.isVault ?? /^(vault|kb)\./.test(toolName)
