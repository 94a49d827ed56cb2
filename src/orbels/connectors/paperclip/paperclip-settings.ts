/*
 * Holds the tables from which switches and limits can be drawn, along with the rules for reading
 * them. Limits go from connection to text through `limitTexts` and back to numbers through
 * `readLimits`, so that a half-filled field can exist while someone types.
 */
import type { PaperclipConnector, PaperclipSettings } from '@/api/connectors/paperclip-connector'
import type { TextKey } from '@/foundation/strings'

type SwitchKey = 'enabled' | 'inboundEnabled' | 'outboundEnabled' | 'allowCreateIssues'

/**
 * The order here is the order of the rows on screen.
 */
export const PAPERCLIP_SWITCHES: readonly { key: SwitchKey; label: TextKey; hint: TextKey }[] = [
  { key: 'enabled', label: 'paperclip.switch.enabled', hint: 'paperclip.switch.enabled_hint' },
  {
    key: 'inboundEnabled',
    label: 'paperclip.switch.inbound',
    hint: 'paperclip.switch.inbound_hint',
  },
  {
    key: 'outboundEnabled',
    label: 'paperclip.switch.outbound',
    hint: 'paperclip.switch.outbound_hint',
  },
  {
    key: 'allowCreateIssues',
    label: 'paperclip.switch.create_issues',
    hint: 'paperclip.switch.create_issues_hint',
  },
]

/** A switch means nothing while one that it builds on is off. */
export function isSwitchUsable(key: SwitchKey, settings: Partial<PaperclipSettings>): boolean {
  if (key === 'enabled') return true
  // Everything but the main switch depends on it; a missing value counts as off.
  if (!settings.enabled) return false
  // Creating issues needs two switches: with `enabled` true and `outboundEnabled` false,
  // 'inboundEnabled' is usable and 'allowCreateIssues' is not.
  return key !== 'allowCreateIssues' || settings.outboundEnabled === true
}

type LimitKey = 'dailyWakeLimit' | 'perIssueDailyWakeLimit' | 'dailyActionLimit' | 'maxCommentChars'

interface LimitField {
  key: LimitKey
  label: TextKey
  hint: TextKey
  min: number
  max: number
}

export const PAPERCLIP_LIMITS: readonly LimitField[] = [
  {
    key: 'dailyWakeLimit',
    label: 'paperclip.limit.daily_wakes',
    hint: 'paperclip.limit.daily_wakes_hint',
    min: 0,
    max: 200,
  },
  {
    key: 'perIssueDailyWakeLimit',
    label: 'paperclip.limit.per_issue',
    hint: 'paperclip.limit.per_issue_hint',
    min: 0,
    max: 50,
  },
  {
    key: 'dailyActionLimit',
    label: 'paperclip.limit.daily_actions',
    hint: 'paperclip.limit.daily_actions_hint',
    min: 0,
    max: 200,
  },
  {
    key: 'maxCommentChars',
    label: 'paperclip.limit.comment_chars',
    hint: 'paperclip.limit.comment_chars_hint',
    min: 200,
    max: 8000,
  },
]

export type LimitTexts = Record<LimitKey, string>

/**
 * A limit that is not set becomes an empty text, for which `readLimits` in turn gives null. A
 * limit of 0 stays '0', as `??` replaces only null and undefined.
 */
export const limitTexts = (connector: PaperclipConnector): LimitTexts =>
  Object.fromEntries(
    PAPERCLIP_LIMITS.map(({ key }) => [key, String(connector[key] ?? '')]),
  ) as LimitTexts

/** Null while a field holds no number: an empty one would be saved as 0, which is "never". */
export function readLimits(texts: LimitTexts): Record<LimitKey, number> | null {
  // `Number('')` is 0, so a blank text is replaced by a word that gives NaN. ' 8 ' becomes 8, and
  // '0' stays 0 because a text of one character is truthy.
  const entries = Object.entries(texts).map(([key, text]) => [key, Number(text.trim() || 'none')])
  // All or nothing: one NaN gives null, so no caller can save part of the limits.
  return entries.some(([, value]) => Number.isNaN(value)) ? null : Object.fromEntries(entries)
}

/** The ids in a text, however they are set apart, each once. */
export const splitAllowlist = (text: string): string[] => [
  ...new Set(text.split(/[\s,，]+/).filter(Boolean)),
]
