import { decoded } from '@/foundation/values/decoded'
import { parseWikilink } from '../text/wikilinks'
import { isExternal, linkTargetCandidates } from './note-links'
import { asPhonesSee, joinVaultPath, vaultBasename, vaultDirname } from './vault-paths'

interface Reader {
  /** The note that holds the link; empty for a link from elsewhere, such as a chat. */
  notePath: string
  /** The folder that the list of files shows. */
  listedFolder: string
}

/**
 * What links and pictures of notes name. Everything that draws or opens them asks here, so that a
 * link that looks good leads somewhere. Letter case and the form of an "é" count only where two names
 * differ in nothing else.
 */
export class LinkedFiles {
  readonly notes: readonly string[]
  private readonly paths: ReadonlySet<string>
  private readonly byLowerPath = new Map<string, string>()
  private readonly byLowerName = new Map<string, string[]>()

  /** Takes the paths of all files, without the folders. */
  constructor(paths: readonly string[]) {
    this.paths = new Set(paths)
    this.notes = paths.filter((path) => path.endsWith('.md'))
    for (const path of paths) {
      this.byLowerPath.set(asPhonesSee(path), path)
      const name = asPhonesSee(vaultBasename(path))
      const named = this.byLowerName.get(name)
      if (named) named.push(path)
      else this.byLowerName.set(name, [path])
    }
  }

  hasSamePaths(paths: readonly string[]): boolean {
    return paths.length === this.paths.size && paths.every((path) => this.paths.has(path))
  }

  /** The file at the path, as it is written in the vault. */
  at(path: string): string | undefined {
    return this.paths.has(path) ? path : this.byLowerPath.get(asPhonesSee(path))
  }

  /** The file that a wikilink opens; several when only their name fits; none when there is none. */
  linked(target: string, { notePath, listedFolder }: Reader): readonly string[] {
    const note = parseWikilink(target).note.replaceAll('\\', '/')
    if (!note || isExternal(note)) return []
    const places = [
      ...linkTargetCandidates(vaultDirname(notePath), note),
      ...linkTargetCandidates(listedFolder, note),
    ]
    const found = this.firstOf(places)
    if (found !== undefined) return [found]
    const name = asPhonesSee(vaultBasename(decoded(note)))
    return this.byLowerName.get(`${name}.md`) ?? this.byLowerName.get(name) ?? []
  }

  /** The file that a picture, film or sound of a note shows. */
  embedded(source: string, notePath: string): string | undefined {
    if (isExternal(source.trim())) return undefined
    // Markdown writes a blank as "%20"; an embed in double brackets as it is.
    const names = [...new Set([source.trim(), decoded(source.trim())])].filter(Boolean)
    const folder = vaultDirname(notePath)
    const places = names.flatMap((name) =>
      name.startsWith('/')
        ? [joinVaultPath(name)]
        : [joinVaultPath(folder, name), joinVaultPath(name)],
    )
    const byName = names.flatMap(
      (name) => this.byLowerName.get(asPhonesSee(vaultBasename(name))) ?? [],
    )
    return this.firstOf(places) ?? byName[0]
  }

  private firstOf(places: readonly string[]): string | undefined {
    for (const place of places) {
      const found = this.at(place)
      if (found !== undefined) return found
    }
    return undefined
  }
}
