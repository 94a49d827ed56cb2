import type { ChatPlace } from '@/chat/state/local-chat-screen-props'
import type { MobileModuleId } from '@/foundation/layout/side-rail-back'
import type { SettingsScreenId } from '../settings/settings-screens'

/** The phone's own chats, or those with the user's desktop computer. */
export type ChatSource = 'local' | 'computer'

/** Where the user is. One record, so that a step from place to place is a single change. */
export interface Navigation extends ChatPlace {
  module: MobileModuleId
  settingsScreen: SettingsScreenId
  /** Package name of the mini program on screen. */
  openMiniprog: string | null
  chatSource: ChatSource
  orbelDetailsId: string | null
  /** A note to open; another `ts` opens the same one again. */
  vaultTarget: { path: string; ts: number } | null
  /**
   * Where the user came from on a detour: closing the mini program that a chat opened leads back to
   * the chat, leaving a task's chat back to the mini programs.
   */
  returnTo: 'chat' | 'miniprog' | null
}

export const START: Navigation = {
  module: 'chat',
  settingsScreen: 'root',
  openMiniprog: null,
  chatSource: 'local',
  selectedId: null,
  inChat: false,
  showSessions: false,
  showChatPanel: false,
  orbelDetailsId: null,
  vaultTarget: null,
  chatRequests: [],
  returnTo: null,
}

/** Takes the step and, when it ends a detour, the way back. */
export function navigate(before: Navigation, step: Partial<Navigation>): Navigation {
  const after = { ...before, ...step }
  if (before.returnTo === null || step.returnTo !== undefined) return after

  const detour = before.returnTo === 'chat' ? 'miniprog' : 'chat'
  if (after.module !== detour) return { ...after, returnTo: null }
  const ended = detour === 'miniprog' ? after.openMiniprog === null : !after.inChat
  return ended ? { ...after, module: before.returnTo, returnTo: null } : after
}

export const CONVERSATION_LEFT = {
  inChat: false,
  showChatPanel: false,
  showSessions: false,
} as const satisfies Partial<Navigation>

interface OpenChats {
  /** The phone's own conversation stands beside the list of chats. */
  split: boolean
  inComputerChat: boolean
}

/** Whether a chat is on screen in the place of the list of chats. */
export function coversChatList(at: Navigation, { split, inComputerChat }: OpenChats): boolean {
  if (at.module !== 'chat') return false
  return at.chatSource === 'computer' ? inComputerChat : at.inChat && !split
}

/** What Back does where no screen wanted it; null when there is nowhere left to go back to. */
export function backStep(at: Navigation, chats: OpenChats) {
  if (at.module !== 'chat') return { module: 'chat' } as const
  if (coversChatList(at, chats)) {
    return at.chatSource === 'computer' ? 'computer-back' : CONVERSATION_LEFT
  }
  return at.showSessions ? { showSessions: false } : null
}

export type Go = (step: Partial<Navigation>) => void
