/*
 * Reads and changes, through one server path, how the user's cloud browser reaches the web. Both
 * calls let `answerOrThrow` turn a failed request into a `BrowserEgressApiError` and pass the
 * answer through the same normalizer, so callers get a complete overview even when the server
 * leaves fields out. An update sends just the given settings and returns the overview that the
 * server answers with. Nothing is kept between calls.
 */
import {
  asPlainObject,
  asText,
  isRecord,
  type JsonObject,
  oneOf,
} from '@/foundation/values/json-values'
import { listOf, nonEmptyText, orElse, recordReader } from '@/foundation/values/record-reader'
import type { CloudAuth } from '../http/client-headers'
import { ApiCallError, answerOrThrow, requestCloud } from '../http/cloud-request'
import { errorMessageOrNetworkError } from '../http/fetch-errors'

/** A computer of the user through which the cloud browser can reach the web. */
export interface EgressDevice {
  deviceId: string
  name: string
  /** This device. */
  current: boolean
  enabled: boolean
  active: boolean
}

/** Through which exit the browser of the user's cloud desktop reaches the web. */
export interface EgressOverview {
  available: boolean
  /** Why it isn't available. */
  reason: string | null
  /** The exit used unless the user's own computer is chosen. */
  platformDefault: 'worker' | 'upstream' | 'web' | null
  route: 'device' | 'default'
  /** When the chosen computer can't be reached: use the default exit, or load nothing meanwhile. */
  failPolicy: 'default' | 'wait'
  devices: EgressDevice[]
  status: {
    effective: string | null
    activeDeviceId: string | null
    since: string | null
    desktopRunning: boolean
    deviceConnected: boolean
  }
}

/**
 * Partial, so that a caller can change one setting and leave the other out of the request body.
 */
export type EgressSettings = Partial<Pick<EgressOverview, 'route' | 'failPolicy'>>

export class BrowserEgressApiError extends ApiCallError {
  override readonly name = 'BrowserEgressApiError'
}

const EGRESS_PATH = '/api/client/egress'

export async function fetchEgressOverview(auth: CloudAuth): Promise<EgressOverview> {
  const result = await requestCloud(auth, 'GET', EGRESS_PATH)
  return normalizeEgressOverview(answerOrThrow(result, BrowserEgressApiError))
}

export async function updateEgressSettings(
  auth: CloudAuth,
  settings: EgressSettings,
): Promise<EgressOverview> {
  // Lets a failed change carry the server's own words, such as 'Not in your plan', or those of the
  // network error.
  const describeFailure = errorMessageOrNetworkError
  const result = await requestCloud(auth, 'PUT', EGRESS_PATH, settings, { describeFailure })
  const answer = answerOrThrow(result, BrowserEgressApiError)
  // Tests the raw data, not `answer`: an empty success such as a 204 gets past `answerOrThrow`,
  // and normalizing it would give an overview of mere defaults that looks like a confirmed change.
  if (isRecord(result.data)) return normalizeEgressOverview(answer)
  throw new BrowserEgressApiError('The server did not confirm the change.', result.status)
}

/**
 * A null entry is dropped from the list, while a missing name becomes '' and a missing mark false:
 * `[{ deviceId: 'mac' }]` gives one device that is neither current, enabled nor active.
 */
const readDevices = listOf(
  recordReader<EgressDevice>(
    {
      deviceId: nonEmptyText,
      name: orElse(asText, ''),
      // Strict on purpose of type: 1 or 'true' reads as false, here and for the two marks below.
      current: (value) => value === true,
      enabled: (value) => value === true,
      active: (value) => value === true,
    },
    {},
  ),
)

/**
 * Falls back field by field, so one bad value leaves the others alone: a `route` of 7 reads as
 * 'default' while a `failPolicy` of 'wait' beside it is kept.
 */
function normalizeEgressOverview(answer: JsonObject): EgressOverview {
  const status = asPlainObject(answer.status)
  return {
    available: answer.available === true,
    reason: asText(answer.reason) ?? null,
    platformDefault: oneOf(answer.platformDefault, ['worker', 'upstream', 'web']) ?? null,
    route: oneOf(answer.route, ['device']) ?? 'default',
    failPolicy: oneOf(answer.failPolicy, ['wait']) ?? 'default',
    devices: readDevices(answer.devices) ?? [],
    status: {
      effective: asText(status?.effective) ?? null,
      activeDeviceId: asText(status?.activeDeviceId) ?? null,
      since: asText(status?.since) ?? null,
      desktopRunning: status?.desktopRunning === true,
      deviceConnected: status?.deviceConnected === true,
    },
  }
}
