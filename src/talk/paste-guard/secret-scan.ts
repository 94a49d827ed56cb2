import {
  PROVIDER_SECRET_LABELS,
  SECRET_KIND_RULES,
  type SecretKindRule,
  type SecretProvider,
} from './secret-kinds'

/** Nothing shorter can hold a secret. */
const MIN_TEXT_LENGTH = 16
const MIN_DISTINCT_CHARS = 6
const PLACEHOLDER =
  /x{4,}|\*{3,}|\.{3}|example|placeholder|dummy|change[_-]?me|your[_-]?(?:key|token|secret)|[<>]/i

/** Kinds that only their surroundings give away, and so tell nothing of the provider. */
const CONTEXT_KINDS = ['secret_key_context', 'access_key_secret_context']

export interface SecretMatch {
  ruleId: string
  provider: SecretProvider
  label: string
  labelEn: string
  start: number
  end: number
  value: string
  identifier: boolean
}

const looksLikePlaceholderSecret = (value: string) =>
  PLACEHOLDER.test(value) || new Set(value).size < MIN_DISTINCT_CHARS

function matchSecretRule(text: string, rule: SecretKindRule): SecretMatch[] {
  const { id, provider, label, labelEn, identifier = false } = rule
  const matches: SecretMatch[] = []
  for (const match of text.matchAll(rule.pattern)) {
    const value = match.groups?.value ?? match[0]
    if (id !== 'private_key' && looksLikePlaceholderSecret(value)) continue
    const start = match.index + match[0].lastIndexOf(value)
    const end = start + value.length
    matches.push({ ruleId: id, provider, label, labelEn, start, end, value, identifier })
  }
  return matches
}

/** Of findings that share characters, the longest stays, the first in case of doubt. */
function resolveSecretOverlaps(matches: SecretMatch[]): SecretMatch[] {
  const length = ({ start, end }: SecretMatch) => end - start
  const ordered = matches.toSorted((a, b) => a.start - b.start || length(b) - length(a))
  const kept: SecretMatch[] = []
  for (const match of ordered) {
    const last = kept.at(-1)
    if (!last || match.start >= last.end) kept.push(match)
    else if (length(match) > length(last)) kept[kept.length - 1] = match
  }
  return kept
}

/** An identifier beside a secret tells whose secret it is. */
function relabelProviderSecrets(matches: SecretMatch[]): SecretMatch[] {
  const provider = matches.find(({ identifier }) => identifier)?.provider
  const labels = provider && PROVIDER_SECRET_LABELS[provider]
  if (!labels) return matches
  return matches.map((match) =>
    match.provider === 'generic' && CONTEXT_KINDS.includes(match.ruleId)
      ? { ...match, provider, ...labels }
      : match,
  )
}

export function scanTextForSecrets(text: string): SecretMatch[] {
  if (text.length < MIN_TEXT_LENGTH) return []
  const matches = SECRET_KIND_RULES.flatMap((rule) => matchSecretRule(text, rule))
  return relabelProviderSecrets(resolveSecretOverlaps(matches))
}

export const hasNonIdentifierSecret = (matches: SecretMatch[]) =>
  matches.some(({ identifier }) => !identifier)

/** Enough to recognise the value, too little to use it. */
export function maskSecretValue(value: string, identifier: boolean): string {
  if (value.length < 12) return '…'
  return `${identifier ? value.slice(0, 6) : ''}…${value.slice(-4)}`
}
