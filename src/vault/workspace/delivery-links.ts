import { decoded } from '@/foundation/values/decoded'
import {
  deliveryBaseName,
  isReservedWorkspacePath,
  tryNormalizeWorkspacePath,
  WORKSPACE_ROOT,
} from './workspace-paths'

/** An agent hands files over by linking them from its reply, in one of the forms below. */

const DELIVERY_ARTIFACT_SCHEME = 'artifact:'
const REF_PREFIX = 'orbel://private/v1/chat/'
const ID = '[0-9a-fA-F-]{36}'
const REF = new RegExp(`${REF_PREFIX}(${ID})/artifacts/(${ID})(?![0-9a-fA-F-])`, 'g')
const WHOLE_REF = new RegExp(`^${REF.source}$`)

/**
 * A markdown link to a target in angle brackets, or to one that begins like a delivered file. The limits
 * keep a text full of half-written links from being searched to its end for each.
 */
const DELIVERY_LINK = new RegExp(
  [
    String.raw`(!?)\[([^\]\r\n]{0,500})\]\(\s*`,
    String.raw`(?:<([^>\r\n]{1,2000})>|((?:${DELIVERY_ARTIFACT_SCHEME}|${WORKSPACE_ROOT}/|${REF_PREFIX})[^\s)]{0,2000}))`,
    String.raw`(?:\s+"[^"\r\n]{0,500}")?\s*\)`,
  ].join(''),
  'gi',
)

const MENTIONED_PATH = /\/workspace\/[^\s`'"<>()[\]{}|，。；：、！？（）「」《》]*/g

interface ChatArtifactRef {
  sessionId: string
  artifactId: string
}

export type DeliveryTarget =
  { kind: 'path'; path: string } | ({ kind: 'ref'; ref: string } & ChatArtifactRef)

interface DeliveryLinkMatch {
  /** The whole link as written. */
  raw: string
  isImage: boolean
  label: string
  target: DeliveryTarget
}

function parseChatArtifactRef(text: string): ChatArtifactRef | null {
  const [, sessionId, artifactId] = WHOLE_REF.exec(text.trim()) ?? []
  return sessionId && artifactId ? { sessionId, artifactId } : null
}

export function parseDeliveryTarget(href: string | null | undefined): DeliveryTarget | null {
  const text = href?.trim() ?? ''
  const written = deliveredPath(text)
  if (written !== null) {
    const path = tryNormalizeWorkspacePath(decoded(written))
    return path && path !== WORKSPACE_ROOT ? { kind: 'path', path } : null
  }
  const ref = parseChatArtifactRef(text)
  return ref && { kind: 'ref', ref: text, ...ref }
}

function deliveredPath(text: string): string | null {
  if (text.toLowerCase().startsWith(DELIVERY_ARTIFACT_SCHEME)) {
    return text.slice(DELIVERY_ARTIFACT_SCHEME.length).replace(/^\/+/, '/')
  }
  return text.startsWith(`${WORKSPACE_ROOT}/`) ? text : null
}

export function isDeliveryHref(href: string | null | undefined): boolean {
  return parseDeliveryTarget(href) !== null
}

export function deliveryTargetKey(target: DeliveryTarget): string {
  return target.kind === 'path' ? `path:${target.path}` : `ref:${target.ref}`
}

export function formatDeliveryLink(
  path: string,
  { label = deliveryBaseName(path), image = false }: { label?: string; image?: boolean } = {},
): string {
  return `${image ? '!' : ''}[${label.replace(/[[\]\\]/g, '_')}](${artifactHref(path)})`
}

/** Parentheses would end the link. */
function artifactHref(path: string): string {
  const encoded = encodeURI(path).replaceAll('(', '%28').replaceAll(')', '%29')
  return DELIVERY_ARTIFACT_SCHEME + encoded
}

export function replaceDeliveryLinks(
  text: string,
  replace: (link: DeliveryLinkMatch) => string,
): string {
  return text.replace(DELIVERY_LINK, (raw, mark, label, bracketed, bare) => {
    const target = parseDeliveryTarget(bracketed ?? bare)
    return target ? replace({ raw, isImage: mark === '!', label, target }) : raw
  })
}

export function findDeliveryLinks(text: string): DeliveryLinkMatch[] {
  const found: DeliveryLinkMatch[] = []
  replaceDeliveryLinks(text, (link) => {
    found.push(link)
    return link.raw
  })
  return found
}

/** The paths that a text names without linking them, each once. */
export function findMentionedWorkspacePaths(text: string): string[] {
  const paths = [...text.matchAll(MENTIONED_PATH)]
    .map(([run]) => tryNormalizeWorkspacePath(run.replace(/[.,;:!?]+$/, '')))
    .filter((path) => path !== null)
    .filter((path) => path !== WORKSPACE_ROOT && !isReservedWorkspacePath(path))
  return [...new Set(paths)]
}

/** Refs of the given artifacts become links to their paths, which outlive a copy of the chat. */
export function replaceChatArtifactRefs(text: string, paths: ReadonlyMap<string, string>): string {
  return text.replace(REF, (ref, _sessionId, artifactId) => {
    const path = paths.get(artifactId)
    return path === undefined ? ref : artifactHref(path)
  })
}
