import { stripProtocolMarkers, stripThinking } from '@/engine/reply/thinking-text'
import type { ChatMessage } from '@/foundation/records/chat-records'
import { hostNameOf } from '@/foundation/values/host-name'
import { asPlainObject, nonEmptyTrimmed, parseJson } from '@/foundation/values/json-values'

interface MessageLink {
  label: string
  url: string
}

type LinkCategory = 'bocha' | 'brave' | 'links'

export interface LinkGroup {
  category: LinkCategory
  items: MessageLink[]
}

export const LINK_GROUP_LABEL_KEYS = {
  bocha: 'panel.links.bocha',
  brave: 'panel.links.brave',
  links: 'panel.links.generic',
} as const satisfies Record<LinkCategory, string>

/** An address may have brackets of its own, as in "…/Mercury_(planet)". */
const MARKDOWN_LINK =
  /\[([^[\]]{0,500})\]\((https?:\/\/(?:[^\s()]|\([^\s()]*\)){1,2000})(?:\s[^)]{0,500})?\)/g
/** Chinese sentences go on without a space; search results hold escapes. */
const BARE_URL = /https?:\/\/(?:[^\s<>"'`()\]\\，。；：！？、（）】》」]|\([^\s<>"'()\\]*\))+/g

/** An SVG names its kind by an address where there is nothing to see. */
const XML_NAMESPACE = /\bxmlns(:\w+)?=["'][^"']*["']/g

const withoutPunctuation = (url: string) => url.replace(/[,.;:!?*]+$/, '')

/** Each address once, with the first of its labels. */
function distinct(links: MessageLink[]): MessageLink[] {
  const byUrl = new Map<string, MessageLink>()
  for (const link of links) if (!byUrl.has(link.url)) byUrl.set(link.url, link)
  return [...byUrl.values()]
}

function extractMarkdownLinks(text: string): MessageLink[] {
  const links = stripProtocolMarkers(stripThinking(text)).matchAll(MARKDOWN_LINK)
  return distinct(
    [...links].map(([, label = '', target = '']) => {
      const url = withoutPunctuation(target)
      return { label: label.trim() || url, url }
    }),
  )
}

function extractBareUrls(text: string): MessageLink[] {
  const bare = stripThinking(text).replace(MARKDOWN_LINK, ' ').replace(XML_NAMESPACE, ' ')
  const urls = bare.match(BARE_URL) ?? []
  return distinct(urls.map(withoutPunctuation).map((url) => ({ label: hostNameOf(url), url })))
}

/** What a search found: its results in one of the forms that providers use, and other addresses. */
function parseSearchResultLinks(result: string | undefined): MessageLink[] {
  if (!result) return []
  return distinct([...searchResults(result).flatMap(resultLink), ...extractBareUrls(result)])
}

function searchResults(result: string): unknown[] {
  const answer = parseJson(result)
  const fields = asPlainObject(answer)
  const pages = asPlainObject(fields?.webPages)?.value
  return [answer, fields?.results, pages].find(Array.isArray) ?? []
}

function resultLink(result: unknown): MessageLink[] {
  const { url, link, displayUrl, title, name } = asPlainObject(result) ?? {}
  const address = nonEmptyTrimmed(url) ?? nonEmptyTrimmed(link) ?? nonEmptyTrimmed(displayUrl)
  if (!address || !/^https?:\/\//i.test(address)) return []
  return [{ label: nonEmptyTrimmed(title) ?? nonEmptyTrimmed(name) ?? address, url: address }]
}

export function collectMessageLinks(message: ChatMessage): MessageLink[] {
  if (message.role !== 'assistant') return []
  const searches = (message.toolExecutions ?? []).filter(({ toolName }) =>
    /search|brave|bocha/i.test(toolName),
  )
  return distinct([
    ...extractMarkdownLinks(message.content),
    ...extractBareUrls(message.content),
    ...searches.flatMap(({ result }) => parseSearchResultLinks(result)),
  ])
}

function linkProviderOf({ toolExecutions = [] }: ChatMessage): LinkCategory {
  const names = toolExecutions.map(({ toolName }) => toolName.toLowerCase())
  const providers = ['bocha', 'brave'] as const
  return providers.find((provider) => names.some((name) => name.includes(provider))) ?? 'links'
}

/** The web links that the replies cite, by the search that found them. */
export function groupMessageLinks(messages: ChatMessage[] = []): LinkGroup[] {
  const categories = Object.keys(LINK_GROUP_LABEL_KEYS) as LinkCategory[]
  return categories.flatMap((category) => {
    const cited = messages.filter((message) => linkProviderOf(message) === category)
    const items = distinct(cited.flatMap(collectMessageLinks))
    return items.length > 0 ? [{ category, items }] : []
  })
}
