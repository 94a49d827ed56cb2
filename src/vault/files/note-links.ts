import { WIKILINK } from '@/foundation/markdown/wikilink-text'
import { decoded } from '@/foundation/values/decoded'
import { isMedia } from './vault-file-kind'
import {
  asPhonesSee,
  joinVaultPath,
  normalizeVaultPath,
  relativeVaultPath,
  vaultDirname,
} from './vault-paths'

/**
 * A path as markdown writes it between round brackets: a blank or a bracket would end it, the others
 * could begin a heading, a link, a formula, code or a cell of a table.
 */
export const toLinkAddress = (path: string): string => encodeSigns(path, /[\s()#[\]$`|]/g)

/** A path between double brackets, where "#" begins a heading, "|" the shown words, "]" the end. */
export const toWikilinkTarget = (path: string): string => encodeSigns(path, /[[\]|#]/g)

/** Readers decode a path as a whole: where that would change it, or fail, each "%" is encoded as well. */
function encodeSigns(path: string, signs: RegExp): string {
  if (decoded(path) === path && path.search(signs) < 0) return path
  return path
    .replaceAll('%', '%25')
    .replace(signs, (sign) => encodeURIComponent(sign).replace('(', '%28').replace(')', '%29'))
}

interface LinkForm {
  /** Finds what stands before the target, and the target. */
  links: RegExp
  /** The target as it has to be written there. */
  write(target: string): string
}

/**
 * [label](target "title"), with "!" before it for an embed. The target may stand between angles, and
 * have brackets in pairs. Where no link is ever closed, the pattern must not look far for its end, nor
 * share out blanks between its parts in each possible way: that would cost minutes.
 */
export const MARKDOWN_LINK =
  /(!?\[[^[\]]*\]\(\s*(?!\s)<?)((?:[^()\n]|\([^()\n]*\))+?)(?<!\s(?!>))(>?(?:\s+(?:"[^"]*"|'[^']*'|\([^()]*\)))?\s*\))/g

const MARKDOWN: LinkForm = { links: MARKDOWN_LINK, write: toLinkAddress }

const WIKI: LinkForm = { links: WIKILINK, write: toWikilinkTarget }

type Exists = (path: string) => boolean

export interface LinkRewriteResult {
  content: string
  /** How many links were changed. */
  count: number
}

/** An address of the web, a mail or a picture within the text: it never means a file of the vault. */
export function isExternal(target: string): boolean {
  return /^(?:mailto:|data:|blob:|\/\/)/i.test(target) || target.includes('://')
}

/** The paths that a link in a note of the folder may mean, the likeliest first. */
export function linkTargetCandidates(folder: string, target: string): string[] {
  const written = target.trim()
  if (!written || isExternal(written)) return []
  const names = [...new Set([written, decoded(written)])]
  const places = names.flatMap((name) =>
    name.startsWith('/') ? [name] : [joinVaultPath(folder, name), name],
  )
  const paths = places.map(normalizeVaultPath).filter((path) => path && !path.startsWith('..'))
  const notes = paths.filter((path) => !path.endsWith('.md')).map((path) => `${path}.md`)
  return [...new Set([...paths, ...notes])]
}

function resolveExistingLinkTarget(
  folder: string,
  target: string,
  exists: Exists,
): string | undefined {
  return linkTargetCandidates(folder, target).find(exists)
}

/** In a link "#" begins a heading, but in the name of an embedded picture, film or sound it is a letter. */
function targetOf(link: string, name: string): string {
  if (!link.startsWith('!')) return name.replace(/#.*/, '')
  const [embedded = ''] = link.startsWith('![[') ? link.slice(3, -2).split(/\\?\|/) : []
  return isMedia(embedded) ? embedded : name
}

/** The files that a note links to, sorted, without the note itself. */
export function listOutgoingLinks(notePath: string, text: string, exists: Exists): string[] {
  const targets = [...text.matchAll(MARKDOWN_LINK), ...text.matchAll(WIKILINK)].map(
    ([link, , name = '']) => targetOf(link, name),
  )
  const folder = vaultDirname(notePath)
  const links = new Set(targets.map((target) => resolveExistingLinkTarget(folder, target, exists)))
  links.delete(undefined)
  links.delete(normalizeVaultPath(notePath))
  return ([...links] as string[]).sort()
}

/**
 * Points the links of a note to where their targets have moved. They are read as links of the
 * resolve folder and written for the output folder. Without `exists` a link means the first
 * candidate that has moved.
 */
export function rewriteMovedNoteLinks(
  text: string,
  resolveFolder: string,
  outputFolder: string,
  moves: ReadonlyMap<string, string>,
  exists: Exists = (path) => moves.has(path),
): LinkRewriteResult {
  const newPathOf = (target: string) =>
    moves.get(resolveExistingLinkTarget(resolveFolder, target, exists) ?? '')

  const markdown = rewriteTargets(text, MARKDOWN, (target) => {
    const newPath = newPathOf(target)
    return newPath && relativeVaultPath(outputFolder, newPath)
  })
  const wikilinks = rewriteTargets(markdown.content, WIKI, (target) => {
    const newPath = newPathOf(target)
    // A bare name finds its note wherever it is.
    if (!newPath || (newPath.endsWith('.md') && !target.includes('/'))) return undefined
    return relativeVaultPath(outputFolder, newPath).replace(/\.md$/, '')
  })
  return { content: wikilinks.content, count: markdown.count + wikilinks.count }
}

/** The renamed note as links may have named it, and its new name. */
interface WikilinkRenameTarget {
  /** Old name without ".md", in lower case. */
  oldBaseLower: string
  oldPathLower: string
  /** Without ".md". */
  oldPathNoExtLower: string
  /** Without ".md". */
  newBase: string
  newPath: string
  /** The folder of the note that is being rewritten. */
  referrerDir: string
  /** Whether a link that names the note led to it, and not to another one of that name. */
  isMeant?(target: string): boolean
}

/** A link keeps its manner: by name or by path, with ".md" or without. */
export function rewriteWikilinksToRenamedNote(
  text: string,
  renamed: WikilinkRenameTarget,
): LinkRewriteResult {
  const { newBase, newPath, referrerDir } = renamed
  return rewriteTargets(text, WIKI, (target) => {
    if (!meansRenamedNote(target, renamed)) return undefined
    if (target.includes('/')) return relativeVaultPath(referrerDir, newPath.replace(/\.md$/, ''))
    return /\.md$/i.test(target) ? `${newBase}.md` : newBase
  })
}

/** Those with ".md" alone: without it, `run[0](plan)` in a piece of code would be a link. */
export function rewriteMarkdownLinksToRenamedNote(
  text: string,
  renamed: WikilinkRenameTarget,
): LinkRewriteResult {
  const newTarget = relativeVaultPath(renamed.referrerDir, renamed.newPath)
  return rewriteTargets(text, MARKDOWN, (target) =>
    /\.md$/i.test(target) && meansRenamedNote(target, renamed) ? newTarget : undefined,
  )
}

const meansRenamedNote = (target: string, renamed: WikilinkRenameTarget): boolean =>
  namesRenamedNote(target, renamed) && renamed.isMeant?.(target) !== false

function namesRenamedNote(target: string, renamed: WikilinkRenameTarget): boolean {
  const { oldBaseLower, oldPathLower, oldPathNoExtLower, referrerDir } = renamed
  const written = asPhonesSee(decoded(target).replaceAll('\\', '/'))
  const names = [oldBaseLower, `${oldBaseLower}.md`, oldPathLower, oldPathNoExtLower]
  if (names.includes(written)) return true
  const place = written.startsWith('/') ? written : joinVaultPath(referrerDir, written)
  const path = asPhonesSee(normalizeVaultPath(place))
  return [oldPathNoExtLower, oldPathLower].includes(path)
}

function rewriteTargets(
  text: string,
  { links, write }: LinkForm,
  newTargetOf: (target: string) => string | undefined,
): LinkRewriteResult {
  let count = 0
  const content = text.replace(links, (link, before, name) => {
    const written = targetOf(link, name)
    const target = written.trim()
    const newTarget = target && newTargetOf(target)
    if (!newTarget || newTarget === target) return link
    const rewritten = before + write(newTarget) + link.slice((before + written).length)
    if (rewritten !== link) count += 1
    return rewritten
  })
  return { content, count }
}
