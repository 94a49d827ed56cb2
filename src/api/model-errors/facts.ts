import { asText, isRecord, nonEmptyTrimmed, parseJson } from '@/foundation/values/json-values'

/** What else is known of a failed model call. */
export interface ModelErrorContext {
  httpStatus?: number
  /** The answer's body, or the error object of a stream as JSON. */
  bodyText?: string
  statusText?: string
  /** The server's code for the reason. */
  errorCode?: string
  /** What the server suggests to do. */
  suggest?: string
  isFirstUserTurn?: boolean
}

export interface ModelErrorFacts {
  status?: number
  /** Everything that was said about the failure. */
  text: string
  code?: string
  suggest?: string
  /** The message meant for people, out of a JSON body. */
  message?: string
}

const CODES =
  /\b(CREDIT_BUDGET_EXCEEDED|MODEL_PROVIDER_QUOTA|MODEL_PROVIDER_RATE_LIMIT|CONTENT_FILTERED)\b/

/** Gathers what the text, the answer's body and its status text say. */
export function gatherModelErrorFacts(
  status?: number,
  text?: string,
  context: ModelErrorContext = {},
): ModelErrorFacts {
  const sources = [text, context.bodyText, context.statusText].filter((source) => source)
  const bodies = sources.flatMap((source) => parseModelErrorBody(source) ?? [])
  const joined = sources.join('\n')
  return {
    status: status ?? context.httpStatus,
    text: joined,
    code:
      nonEmptyTrimmed(context.errorCode) ??
      bodies.find((body) => body.code)?.code ??
      joined.match(CODES)?.[0],
    suggest: nonEmptyTrimmed(context.suggest) ?? bodies.find((body) => body.suggest)?.suggest,
    message: bodies.find((body) => body.message)?.message,
  }
}

type ModelErrorBody = Pick<ModelErrorFacts, 'code' | 'suggest' | 'message'>

/**
 * Reads a JSON error; null when it says nothing. Providers wrap the details into members and lists,
 * and the innermost say most.
 */
export function parseModelErrorBody(text: string | undefined): ModelErrorBody | null {
  const body: ModelErrorBody = {}
  let layer = firstOf(parseJson(text ?? ''))
  while (isRecord(layer)) {
    const raw = parseJson(asText(layer.raw) ?? '') ?? layer.raw
    const inner = [layer.error, layer.errors, layer.detail, layer.metadata, raw].map(firstOf)
    body.code = nonEmptyTrimmed(layer.code) ?? body.code
    body.suggest = nonEmptyTrimmed(layer.suggest) ?? body.suggest
    body.message = firstText(layer.message, layer.msg, ...inner) ?? body.message
    layer = inner.find(isRecord)
  }
  return body.code || body.suggest || body.message ? body : null
}

const firstOf = (value: unknown): unknown => (Array.isArray(value) ? value[0] : value)

function firstText(...candidates: unknown[]): string | undefined {
  return candidates.map(nonEmptyTrimmed).find((text) => text !== undefined)
}
