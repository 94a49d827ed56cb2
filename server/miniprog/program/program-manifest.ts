import {
  asList,
  asPlainObject,
  asText,
  isRecord,
  type JsonObject,
  nonEmptyTrimmed,
  oneOf,
  parseJson,
  wholeCount,
} from '@/foundation/values/json-values'
import { misleads, withoutReversing } from '@/foundation/values/reversing-letters'
import { strangersName } from '@/foundation/values/strangers-name'

/** A text in the user's language, or one for everybody. */
export type ProgramText = string | { en: string; zh: string }

const PLAIN_CAPABILITIES = ['ai', 'task', 'timer'] as const
export type PlainCapability = (typeof PLAIN_CAPABILITIES)[number]

export interface SecretNeed {
  name: string
  label?: ProgramText
  reason?: ProgramText
  /** Only requests to these may carry it. */
  domains: string[]
  login?: { host: string; cookies: string[]; optional: string[] }
}

export interface FolderNeed {
  path: string
  access: 'read' | 'write'
  reason?: ProgramText
}

export interface ProgramManifest {
  name: ProgramText
  version: string
  /** The format of its data. */
  dataVersion: number
  description: ProgramText
  pages: string[]
  hosts: ('web' | 'desktop')[]
  capabilities: { name: PlainCapability; reason?: ProgramText }[]
  net?: { domains: string[]; reason?: ProgramText; local?: true }
  vault: FolderNeed[]
  secrets: SecretNeed[]
}

export interface ReadManifest {
  manifest: ProgramManifest
  errors: string[]
  warnings: string[]
}

const PAGE_NAME = /^[a-z][a-z0-9-]{0,39}$/
const DOMAIN = /^(?:[a-z0-9-]+\.)+[a-z0-9-]+$/
const SECRET_NAME = /^[A-Z_][A-Z0-9_]*$/
const VERSION = /^\d+(?:\.\d+){0,3}$/

export const textIn = (language: 'en' | 'zh', text: ProgramText | undefined): string =>
  typeof text === 'object' ? text[language] : (text ?? '')

/** A folder of the notes in its one written form; undefined for what no program may ever have. */
export function grantableFolder(path: unknown): string | undefined {
  const parts = notePathParts(path)
  const isOwnGround = parts?.[0] === 'miniprog' || parts?.[0] === 'miniprog_data'
  return parts?.length && !isOwnGround && !parts.some(misleads) ? parts.join('/') : undefined
}

/** Undefined where a path leads out of the notes. */
export function notePathParts(path: unknown): string[] | undefined {
  if (typeof path !== 'string' || path.includes('\\') || path.includes('\0')) return undefined
  const parts = path.split('/').filter((part) => part && part !== '.')
  return parts.some((part) => part === '..' || part.trim() !== part) ? undefined : parts
}

/** The texts in a list; what else stands there may not even have a form as text. */
const textsOf = (value: unknown) => asList(value).filter((item) => typeof item === 'string')

/** Reads what can be read, and says what is wrong with the rest. */
export function readManifest(text: string | undefined): ReadManifest {
  const errors: string[] = []
  const warnings: string[] = []
  const json = text === undefined ? undefined : asPlainObject(parseJson(text))
  if (!json)
    errors.push(text === undefined ? 'manifest.json is missing' : 'manifest.json is no JSON object')
  const needs = asPlainObject(json?.permissions) ?? {}
  const domainsOf = (value: unknown, where: string) => {
    const domains = textsOf(value).filter((domain) => DOMAIN.test(domain))
    if (domains.length < asList(value).length || domains.length === 0) {
      errors.push(`${where}: "domains" must be a list of names such as api.example.com`)
    }
    return domains
  }

  const name = programText(json?.name, strangersName)
  if (json && !name) errors.push('"name" is missing')
  const version = nonEmptyTrimmed(json?.version) ?? ''
  if (json && !VERSION.test(version)) errors.push('"version" must be like 1.0.2')
  const pages = textsOf(json?.pages).filter((page) => PAGE_NAME.test(page))
  if (json && (pages.length === 0 || pages.length < asList(json.pages).length)) {
    errors.push('"pages" must list page names of small letters, digits and "-"')
  }
  const hosts = asList(json?.hosts ?? ['web', 'desktop']).flatMap(
    (host) => oneOf(host, ['web', 'desktop'] as const) ?? [],
  )
  if (hosts.length === 0) errors.push('"hosts" must list "web", "desktop" or both')

  const capabilities = PLAIN_CAPABILITIES.flatMap((capability) => {
    const need = needs[capability]
    if (!need) return []
    const reason = programText(asPlainObject(need)?.reason)
    if (!reason) warnings.push(`permissions.${capability} gives no reason`)
    return [{ name: capability, reason }]
  })
  const vault = asList(needs.vault).flatMap((need) => {
    const { path, access, reason } = asPlainObject(need) ?? {}
    const folder = grantableFolder(path)
    if (!folder) errors.push(`permissions.vault: a program can't ask for "${asText(path) ?? ''}"`)
    return folder
      ? [
          {
            path: folder,
            access: oneOf(access, ['write']) ?? ('read' as const),
            reason: programText(reason),
          },
        ]
      : []
  })
  const secrets = asList(needs.secrets).flatMap((need): SecretNeed[] => {
    const { name: secret, label, reason, domains, login } = asPlainObject(need) ?? {}
    if (typeof secret !== 'string' || !SECRET_NAME.test(secret)) {
      errors.push('permissions.secrets: a name has capitals, digits and "_" only')
      return []
    }
    const site = readLogin(login)
    const reached = site ? [site.host] : domainsOf(domains, `permissions.secrets.${secret}`)
    const texts = { label: programText(label), reason: programText(reason) }
    return [{ name: secret, ...texts, domains: reached, login: site }]
  })
  const net = asPlainObject(needs.net)

  return {
    errors,
    warnings,
    manifest: {
      name: name ?? '',
      version,
      dataVersion: wholeCount(json?.dataVersion) ?? 1,
      description: programText(json?.description) ?? '',
      pages,
      hosts,
      capabilities,
      net: net && {
        domains: domainsOf(net.domains, 'permissions.net'),
        reason: programText(net.reason),
        ...(net.local === true && { local: true as const }),
      },
      vault,
      secrets,
    },
  }
}

function programText(
  value: unknown,
  plain: (text: string) => string = withoutReversing,
): ProgramText | undefined {
  const read = (given: unknown) => nonEmptyTrimmed(plain(asText(given) ?? ''))
  if (!isRecord(value)) return read(value)
  const en = read(value.en)
  const zh = read(value.zh)
  return en || zh ? { en: en ?? zh ?? '', zh: zh ?? en ?? '' } : undefined
}

function readLogin(value: unknown): SecretNeed['login'] {
  const login: JsonObject | undefined = asPlainObject(value)
  const host = nonEmptyTrimmed(login?.host)
  if (!host || !DOMAIN.test(host)) return undefined
  return {
    host,
    cookies: textsOf(login?.cookies),
    optional: textsOf(login?.optional),
  }
}
