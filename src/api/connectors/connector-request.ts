import type { JsonObject } from '@/foundation/values/json-values'
import type { Read } from '@/foundation/values/record-reader'
import type { CloudAuth } from '../http/client-headers'
import { answerOrThrow, requestCloud } from '../http/cloud-request'
import { errorMessageOrNetworkError } from '../http/fetch-errors'
import type { Method } from '../http/request'
import { CloudOrbelApiError, orbelsPath } from '../orbels/cloud-orbel-request'

/** A request about one of the outside channels of an orbel. */
export async function requestConnector(
  auth: CloudAuth,
  method: Method,
  orbelId: string,
  path: string,
  body?: object,
  timeLimitMs?: number,
): Promise<JsonObject> {
  const result = await requestCloud(auth, method, orbelsPath(orbelId, path), body, {
    timeLimitMs,
    describeFailure: errorMessageOrNetworkError,
  })
  return answerOrThrow(result, CloudOrbelApiError)
}

/** A record that the answer has to hold. */
export function requiredRecord<Data>(
  answer: JsonObject,
  member: string,
  read: Read<Data>,
  what: string,
): Data {
  const record = read(answer[member])
  if (record) return record
  throw new CloudOrbelApiError(`Invalid ${what} response.`, 0)
}
