import { lookup } from 'node:dns/promises'
import { validateHeaderName, validateHeaderValue } from 'node:http'
import { request as sendRequest } from 'node:https'
import { BlockList, isIP } from 'node:net'
import { urlToHttpOptions } from 'node:url'
import { errorText } from '@/foundation/async/error-text'
import { asPlainObject, parseJson } from '@/foundation/values/json-values'
import { ApiError } from '../../core/api-error'
import { rightsOf } from '../program/agreements'
import type { SecretSlot } from '../program/program-secrets'
import { LOCAL_SITES } from './local-sites'
import { denied, invalid, type ProgramCall, plainText, textParam } from './program-call'

const TIME_LIMIT_MS = 15_000
const MAX_ANSWER_BYTES = 4 * 1024 * 1024
const METHODS = ['GET', 'POST', 'PUT', 'PATCH', 'DELETE']
/**
 * They tell where a request ends. What a program sends beyond that would count as another request, to any
 * site that shares the address.
 */
const FRAMING = ['connection', 'content-length', 'trailer', 'transfer-encoding']

/** This computer and the networks around it: a declared name may lead there by its DNS entry. */
const HOME = new BlockList()
for (const [net, bits] of [
  ['0.0.0.0', 8],
  ['10.0.0.0', 8],
  ['100.64.0.0', 10],
  ['127.0.0.0', 8],
  ['169.254.0.0', 16],
  ['172.16.0.0', 12],
  ['192.168.0.0', 16],
  ['224.0.0.0', 3],
] as const) {
  HOME.addSubnet(net, bits)
}

/** The value of a saved secret, by the name of the program's slot. */
type SecretValue = (slot: SecretSlot) => string | undefined

/** Asks one of the domains that the program has named, and fills in the secrets meant for it. */
export async function netRequest(call: ProgramCall, secretValue: SecretValue) {
  const { domains, secrets } = rightsOf(call)
  const address = textParam(call, 'url')
  if (!URL.canParse(address)) throw invalid('"url" must be an address')
  const { protocol, hostname, port } = new URL(address)
  if (protocol !== 'https:' || port) throw denied('Only https addresses without a port are open')
  if (!domains.includes(hostname)) {
    throw denied(`manifest.json doesn't name ${hostname}`)
  }
  const method = plainText(call.params.method ?? 'GET')?.toUpperCase() ?? ''
  if (!METHODS.includes(method)) throw invalid(`"method" must be one of ${METHODS.join(', ')}`)

  /** A secret may hold signs that would end the text around it. */
  const fill = (text: string, written = (value: string) => value) =>
    text.replace(/\{\{([A-Z0-9_]+)\}\}/g, (_, name: string) => {
      const slot = secrets.find((secret) => secret.name === name)
      if (!slot?.domains.includes(hostname)) throw denied(`${name} may not go to ${hostname}`)
      const value = secretValue(slot)
      if (value !== undefined) return written(value)
      throw new ApiError(409, `The secret ${name} is not set yet`, 'SECRET_MISSING')
    })
  const url = new URL(fill(address, encodeURIComponent))
  if (url.hostname !== hostname) throw denied('A secret may not lead elsewhere')
  const headers = Object.fromEntries(
    Object.entries(asPlainObject(call.params.headers) ?? {}).map(([name, value]) => {
      const text = plainText(value)
      if (text === undefined) throw invalid(`The header "${name}" must be text`)
      // Many sites share an address, and this header would name another one of them.
      if (name.toLowerCase() === 'host') throw invalid(`"${name}" is taken from the address`)
      return [name, fill(text)]
    }),
  )
  checkSendable(url, headers)
  const { body } = call.params
  const content =
    body === undefined || typeof body === 'string'
      ? body && fill(body)
      : fill(JSON.stringify(body), (value) => JSON.stringify(value).slice(1, -1))

  const site = LOCAL_SITES[hostname]
  const answer = site ? site(url, headers) : await askOutside(url, method, headers, content)
  return { value: { ok: answer.status >= 200 && answer.status < 300, ...answer } }
}

/** What no request can carry counts as the program's mistake, and not as one of this server. */
function checkSendable(url: URL, headers: Record<string, string>): void {
  try {
    urlToHttpOptions(url)
    for (const [name, value] of Object.entries(headers)) {
      validateHeaderName(name)
      validateHeaderValue(name, value)
    }
  } catch (error) {
    throw invalid(errorText(error))
  }
}

/** The address is looked up once, and that very one is used. */
async function askOutside(
  url: URL,
  method: string,
  headers: Record<string, string>,
  content: string | undefined,
): Promise<{ status: number; body: unknown }> {
  const unreachable = (why: string) =>
    new ApiError(502, `${url.hostname} could not be reached: ${why}`, 'NETWORK_ERROR')
  if (isIP(url.hostname)) throw denied('Domains have names')
  const target = await lookup(url.hostname, { family: 4 }).catch(() => {
    throw unreachable('there is no such name')
  })
  if (HOME.check(target.address)) throw denied(`${url.hostname} lies in the home network`)

  const own = Object.entries(headers).filter(([name]) => !FRAMING.includes(name.toLowerCase()))
  // Node gives the length of a body only with the methods that usually have one.
  const length = content === undefined ? {} : { 'content-length': Buffer.byteLength(content) }

  return new Promise((resolve, reject) => {
    const request = sendRequest(
      url,
      {
        method,
        headers: { ...Object.fromEntries(own), ...length },
        signal: AbortSignal.timeout(TIME_LIMIT_MS),
        lookup: (_name, _options, found) => found(null, [target]),
      },
      (response) => {
        const pieces: Buffer[] = []
        let bytes = 0
        response.on('data', (piece: Buffer) => {
          bytes += piece.length
          if (bytes > MAX_ANSWER_BYTES) request.destroy(new Error('the answer is too long'))
          else pieces.push(piece)
        })
        // A line that breaks amid the answer is told nowhere else.
        response.on('error', (error) => reject(unreachable(error.message)))
        response.on('end', () => {
          const text = Buffer.concat(pieces).toString()
          resolve({ status: response.statusCode ?? 0, body: parseJson(text) ?? text })
        })
      },
    )
    request.on('error', (error) => reject(unreachable(error.message)))
    request.end(content)
  })
}
