import { errorMessageOrNetworkError } from '../http/fetch-errors'
import type { HttpResult } from '../http/http-result'
import { type HttpRequest, request } from '../http/request'

/** As long as a phone's system waits. */
const TIME_LIMIT_MS = 60_000

/** For sign-in and account calls, whose answers may be empty. */
export const requestAccount = (wanted: HttpRequest): Promise<HttpResult> =>
  request({
    timeLimitMs: TIME_LIMIT_MS,
    mayBeEmpty: true,
    describeFailure: errorMessageOrNetworkError,
    ...wanted,
  })
