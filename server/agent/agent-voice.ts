import type { ToolExecution, TurnArtifact } from '@/foundation/records/chat-records'

/** Where an agent's work appears: in a chat's reply, or in the progress of a background task. */
export interface AgentVoice {
  beginRound(): void
  think(text: string): void
  say(text: string): void
  /** The model wrote this text and then called tools. */
  settleNarration(): void
  prepareTool(tool: ToolExecution): void
  startTool(tool: ToolExecution): void
  endTool(tool: ToolExecution): void
  deliver(artifact: TurnArtifact): void
  retract(artifact: TurnArtifact): void
}
