import { isRecord } from '../values/json-values'

const VALID_IMAGE_REPLAY_STRATEGIES = ['resend-all', 'rolling-window', 'object-storage'] as const

/** How the images of earlier turns go to the model again. */
export type ImageReplayStrategy = (typeof VALID_IMAGE_REPLAY_STRATEGIES)[number]

export interface ChatSettings {
  generateTitles: boolean
  imageReplayStrategy: ImageReplayStrategy
  /** So many of the last user messages keep their images under "rolling-window". */
  imageReplayWindowTurns: number
  freeChatDefault: boolean
  pairReorderDefault: boolean
  showReplyLinksDefault: boolean
  /** For local orbels of the desktop app, which reads the same record. */
  instantOrbelDefault: boolean
}

export interface OrbelMemorySettings {
  maxBytes: number
  journalRetentionDays: number
  sideMemoryRetentionDaysAfterMerge: number
  onCancelPending: 'flush' | 'hold'
  /** HH:MM */
  dreamingWindowStart: string
  dreamingWindowEnd: string
  dreamingEnabledDefault: boolean
  napSideBacklogThreshold: number
  napJournalCharsThreshold: number
  maxTimersPerOrbel: number
  minTimerIntervalMinutes: number
}

export interface HarnessSettings {
  maxToolCallsPerTurn: number
}

type Stored<Settings> = { readonly [Field in keyof Settings]?: Settings[Field] | null }
type Check = (value: unknown) => boolean

const isBoolean: Check = (value) => typeof value === 'boolean'

const isIntInRange =
  (min: number, max = Number.POSITIVE_INFINITY): Check =>
  (value) =>
    Number.isInteger(value) && (value as number) >= min && (value as number) <= max

const isOneOf =
  (values: readonly unknown[]): Check =>
  (value) =>
    values.includes(value)

const isTimeOfDay: Check = (value) =>
  typeof value === 'string' && /^([01]\d|2[0-3]):[0-5]\d$/.test(value)

/** The stored fields over the defaults; null counts as missing and unknown fields are dropped. */
function fillIn<Settings extends object>(
  defaults: Settings,
  stored: Stored<Settings> | null | undefined,
): Settings {
  const filled = { ...defaults }
  for (const field of Object.keys(defaults) as (keyof Settings)[]) {
    filled[field] = stored?.[field] ?? defaults[field]
  }
  return filled
}

const DEFAULT_CHAT_SETTINGS: ChatSettings = {
  generateTitles: true,
  imageReplayStrategy: 'rolling-window',
  imageReplayWindowTurns: 2,
  freeChatDefault: true,
  pairReorderDefault: false,
  showReplyLinksDefault: false,
  instantOrbelDefault: true,
}

const CHAT_SETTING_CHECKS: Record<keyof ChatSettings, Check> = {
  generateTitles: isBoolean,
  imageReplayStrategy: isOneOf(VALID_IMAGE_REPLAY_STRATEGIES),
  imageReplayWindowTurns: isIntInRange(1),
  freeChatDefault: isBoolean,
  pairReorderDefault: isBoolean,
  showReplyLinksDefault: isBoolean,
  instantOrbelDefault: isBoolean,
}

/** Only `generateTitles` must be there: older records lack the other fields. */
export function isValidChatSettings(value: unknown): value is Partial<ChatSettings> {
  return (
    isRecord(value) &&
    value.generateTitles !== undefined &&
    Object.entries(CHAT_SETTING_CHECKS).every(
      ([field, check]) => value[field] === undefined || check(value[field]),
    )
  )
}

export function normalizeChatSettings(stored?: Stored<ChatSettings> | null): ChatSettings {
  return fillIn(DEFAULT_CHAT_SETTINGS, stored)
}

const DEFAULT_ORBEL_MEMORY_SETTINGS: OrbelMemorySettings = {
  maxBytes: 49_152,
  journalRetentionDays: 60,
  sideMemoryRetentionDaysAfterMerge: 14,
  onCancelPending: 'flush',
  dreamingWindowStart: '02:00',
  dreamingWindowEnd: '05:00',
  dreamingEnabledDefault: true,
  napSideBacklogThreshold: 3,
  napJournalCharsThreshold: 4000,
  maxTimersPerOrbel: 20,
  minTimerIntervalMinutes: 1,
}

const ORBEL_MEMORY_SETTING_CHECKS: Record<keyof OrbelMemorySettings, Check> = {
  maxBytes: isIntInRange(1024, 524_288),
  journalRetentionDays: isIntInRange(1, 3650),
  sideMemoryRetentionDaysAfterMerge: isIntInRange(1, 3650),
  onCancelPending: isOneOf(['flush', 'hold']),
  dreamingWindowStart: isTimeOfDay,
  dreamingWindowEnd: isTimeOfDay,
  dreamingEnabledDefault: isBoolean,
  napSideBacklogThreshold: isIntInRange(1, 100),
  napJournalCharsThreshold: isIntInRange(500, 200_000),
  maxTimersPerOrbel: isIntInRange(1, 100),
  minTimerIntervalMinutes: isIntInRange(1, 1440),
}

export function isValidOrbelMemorySettings(value: unknown): value is OrbelMemorySettings {
  return (
    isRecord(value) &&
    Object.entries(ORBEL_MEMORY_SETTING_CHECKS).every(([field, check]) => check(value[field]))
  )
}

/** One value out of range gives the whole default record. */
export function normalizeOrbelMemorySettings(
  stored?: Stored<OrbelMemorySettings> | null,
): OrbelMemorySettings {
  const filled = fillIn(DEFAULT_ORBEL_MEMORY_SETTINGS, stored)
  return isValidOrbelMemorySettings(filled) ? filled : { ...DEFAULT_ORBEL_MEMORY_SETTINGS }
}

const DEFAULT_HARNESS_SETTINGS: HarnessSettings = { maxToolCallsPerTurn: 25 }

const isToolCallLimit = isIntInRange(1, 100)

export function isValidHarnessSettings(value: unknown): value is HarnessSettings {
  return isRecord(value) && isToolCallLimit(value.maxToolCallsPerTurn)
}

export function normalizeHarnessSettings(stored?: Stored<HarnessSettings> | null): HarnessSettings {
  return isValidHarnessSettings(stored)
    ? { maxToolCallsPerTurn: stored.maxToolCallsPerTurn }
    : { ...DEFAULT_HARNESS_SETTINGS }
}
