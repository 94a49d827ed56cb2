import { type HttpResult, resultOfBody } from './http-result'
import { readBody } from './json-requests'

/**
 * Sends a request that the JSON functions don't cover, such as a form, through the web view.
 * Unlike them it throws when no answer of the server came back.
 */
export async function fetchJson(url: string, request: RequestInit): Promise<HttpResult> {
  const response = await fetch(url, { cache: 'no-store', ...request })
  const result = resultOfBody(response.status, await readBody(response), 'allowed')
  if (result.status === 0) throw new Error(result.error)
  return result
}
