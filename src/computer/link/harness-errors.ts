import { type HarnessErrorPayload, isHarnessErrorPayload } from '@/api/harness-frames'
import { errorText } from '@/foundation/async/error-text'
import { finiteNumber, isRecord } from '@/foundation/values/json-values'
import type { HarnessWorkspaceFile } from './harness-records'

/** These texts are Chinese in every language of the app; see computer-texts.ts. */
export const LINK_TEXTS = {
  remoteAccessDenied: '账号没有开启远程访问',
  signInAgain: '需要重新登录',
  connectFailed: '电脑连接失败',
  connectFirst: '请先连接电脑',
  chooseComputer: '请先选择一台电脑',
  passwordCancelled: '已取消',
  notCompleted: '电脑没有完成这个请求，请稍后再试',
  noFile: '电脑没有返回这个文件',
  noGroupIcon: '群头像不可用',
  unnamedComputer: '这台电脑',
}

const HOST_OFFLINE = '电脑不在线，请确认已打开远程访问'
const UNSUPPORTED = '当前协议版本不支持'

/** Codes of the server and the words of older ones, each with what the user reads. */
const KNOWN_FAILURES: [RegExp, string][] = [
  [
    /remote_quota|remote client limit/i,
    '远程连接名额已满（最多 2 个）。请关掉其他手机/网页上的 Orbel 后再试。',
  ],
  [/not_bound|bind server|must bind/i, LINK_TEXTS.chooseComputer],
  [/host_timeout/i, '电脑没有及时响应，请稍后再试'],
  [/host_offline/i, HOST_OFFLINE],
  [/unsupported frame/i, UNSUPPORTED],
  [/image_unavailable/i, '图片暂时取不到，请重新上传后再发'],
  [/vision_unsupported/i, '当前模型不支持图片，请切换模型后再发'],
  [/image_unsupported/i, '这台电脑还不支持图片'],
]

const isBareCode = (text: string) => /^\w+$/.test(text)

/** A refusal of the relay or the harness. Programs read its code, people its message. */
export class HarnessRequestError extends Error {
  override readonly name = 'HarnessRequestError'

  constructor(
    message: string,
    readonly code: string,
    readonly payload: HarnessErrorPayload | null = null,
  ) {
    super(message)
  }
}

export function makeHarnessAbortError(): Error {
  return new DOMException('aborted', 'AbortError')
}

export const isHarnessAbortError = (error: unknown): boolean =>
  isRecord(error) && (error.name === 'AbortError' || error.message === 'aborted')

export function passwordLockedText(retryAfterSec: unknown): string {
  const minutes = Math.max(1, Math.ceil((finiteNumber(retryAfterSec) ?? 60) / 60))
  return `错误次数太多，约 ${minutes} 分钟后再试`
}

const ACCESS_TEXTS: Record<string, string> = {
  web_access_disabled: '这台电脑没有开启网页访问',
  password_required: '这台电脑设置了访问密码',
  password_invalid: '密码不对',
  password_challenge_expired: '验证已过期，请重试',
  host_access_changed: '电脑的访问设置已更改，请重新连接',
}

/** The text for a refusal that has to do with the password; null for any other. */
export function harnessAccessErrorText(code: string, payload: unknown): string | null {
  if (code === 'password_locked') {
    return passwordLockedText(isRecord(payload) ? payload.retryAfterSec : undefined)
  }
  return ACCESS_TEXTS[code] ?? null
}

/** Any failure as an error whose message the user can read. */
export function normalizeHarnessError(error: unknown): Error {
  if (error instanceof HarnessRequestError) return error
  if (isHarnessAbortError(error)) return error as Error
  const message = errorText(error)
  const known = KNOWN_FAILURES.find(([pattern]) => pattern.test(message))?.[1]
  if (known) return new Error(known)
  if (isBareCode(message)) return new Error(LINK_TEXTS.notCompleted)
  return error instanceof Error ? error : new Error(message)
}

/** The failure that an error frame tells of. */
export function refusalOf(payload: unknown): HarnessRequestError {
  if (!isHarnessErrorPayload(payload)) return new HarnessRequestError('harness error', '')
  const { code, message } = payload
  const text =
    harnessAccessErrorText(code, payload) ?? normalizeHarnessError(message || code).message
  return new HarnessRequestError(text, code, payload)
}

const OUT_OF_REACH = ['host_timeout', 'host_offline']

export const makeTimeoutError = (): HarnessRequestError =>
  refusalOf({ code: 'host_timeout', message: 'host_timeout' })

export const isTimeout = (error: unknown): boolean =>
  error instanceof HarnessRequestError && error.code === 'host_timeout'

/** The harness has read the request and says no. Any other failure leaves open whether it did it. */
export const isRefusal = (error: unknown): error is HarnessRequestError =>
  error instanceof HarnessRequestError && !OUT_OF_REACH.includes(error.code)

export function isUnsupportedFrameError(error: unknown): boolean {
  const message = errorText(error)
  return /unsupported frame/i.test(message) || message === UNSUPPORTED
}

/** Why a file of the computer can't be shown. */
export function workspaceFileErrorText(error: unknown): string {
  const message = errorText(error)
  if (/host_timeout/i.test(message)) return '电脑没有及时返回这个文件，请稍后再试。'
  if (/host_offline/i.test(message)) return `${HOST_OFFLINE}。`
  if (isUnsupportedFrameError(error)) return UNSUPPORTED
  if (message && !isBareCode(message)) return message
  return '暂时取不到这个文件，请确认电脑在线后再试。'
}

export function expectWorkspaceFile(payload: unknown): HarnessWorkspaceFile {
  if (isHarnessErrorPayload(payload)) {
    throw normalizeHarnessError(new Error(payload.message || payload.code))
  }
  const isFile =
    isRecord(payload) &&
    typeof payload.path === 'string' &&
    typeof payload.content === 'string' &&
    (payload.encoding === 'utf8' || payload.encoding === 'base64')
  if (!isFile) throw new Error(LINK_TEXTS.noFile)
  return payload as unknown as HarnessWorkspaceFile
}
