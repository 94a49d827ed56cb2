/*
 * Holds what the server stores about a Paperclip connection, the settings it starts with and the
 * ranges they must keep, and turns settings into the list of rules shown to the user.
 * PaperclipBoards fills, checks and reads them.
 */
import type {
  PaperclipConnector,
  PaperclipEvent,
  PaperclipSettings,
} from '@/api/connectors/paperclip-connector'

/**
 * The fields added here stay on the server: answerOf() takes them out by name, so a new one must
 * be named there too.
 */
export interface StoredPaperclip extends PaperclipConnector {
  events: PaperclipEvent[]
  /** What the user of Paperclip has said to the request. */
  verdict?: 'approved' | 'approved-without-company' | 'rejected' | 'expired'
  /**
   * Newest first and at most two: the current token, then the one it replaced.
   */
  tokenHashes: string[]
  wakes: { issue: string; at: number }[]
  /** Paperclip itself does not answer. */
  isDown?: boolean
}

/**
 * Its keys also decide which names change() accepts.
 */
export const USUAL_SETTINGS: PaperclipSettings = {
  enabled: true,
  inboundEnabled: true,
  outboundEnabled: true,
  allowCreateIssues: false,
  autoDisposition: 'done',
  dailyWakeLimit: 40,
  perIssueDailyWakeLimit: 8,
  dailyActionLimit: 20,
  maxCommentChars: 4000,
  allowedRequesterIds: [],
  allowedTargetAgentIds: [],
  laneModelId: null,
  ownerNotifyMode: 'decisions',
}

/**
 * Both ends are allowed. A setting without an entry is not checked for range.
 */
export const LIMITS: Partial<Record<keyof PaperclipSettings, [least: number, most: number]>> = {
  dailyWakeLimit: [0, 200],
  perIssueDailyWakeLimit: [0, 50],
  dailyActionLimit: [0, 200],
  maxCommentChars: [200, 8000],
}

const REPLIES_PER_WAKE = 3

const FIXED = [
  'webhookAuth',
  'untrustedContent',
  'noInteractiveTools',
  'noRejectComments',
  'selfLoop',
  'repairAbsorbed',
  'oneAtATime',
  'keyEncrypted',
  'network',
]

type Boundary = NonNullable<PaperclipConnector['boundaries']>[number]

/** The rules in force, those that the user has set first. */
export function boundariesOf(settings: PaperclipSettings): Boundary[] {
  const { allowedRequesterIds: requesters, allowedTargetAgentIds: targets } = settings
  // Compared with undefined, so that a limit of 0 is still shown as { n: 0 }.
  const set = (key: string, n?: number): Boundary => ({
    key,
    kind: 'configured',
    params: n === undefined ? {} : { n },
  })
  // An empty list means anybody, as in refusalOf(): no requesters give 'requestersAny', two give
  // 'requestersListed' with n 2.
  return [
    set(settings.enabled ? 'enabled' : 'disabled'),
    set(settings.inboundEnabled ? 'inboundOn' : 'inboundOff'),
    set(settings.outboundEnabled ? 'outboundOn' : 'outboundOff'),
    set('dailyWakes', settings.dailyWakeLimit),
    set('perIssueWakes', settings.perIssueDailyWakeLimit),
    set('dailyActions', settings.dailyActionLimit),
    set('commentChars', settings.maxCommentChars),
    requesters.length > 0 ? set('requestersListed', requesters.length) : set('requestersAny'),
    targets.length > 0 ? set('targetsListed', targets.length) : set('targetsAny'),
    set(settings.allowCreateIssues ? 'createIssuesOn' : 'createIssuesOff'),
    set(settings.autoDisposition === 'done' ? 'dispositionDone' : 'dispositionHandback'),
    { key: 'repliesPerWake', kind: 'fixed', params: { n: REPLIES_PER_WAKE } },
    ...FIXED.map((key): Boundary => ({ key, kind: 'fixed', params: {} })),
  ]
}
