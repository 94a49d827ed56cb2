import { createHash } from 'node:crypto'
import { strFromU8, strToU8, unzipSync, zipSync } from 'fflate'
import { isValidMiniprogPackageName } from '@/api/miniprog/package-names'
import { asPlainObject, asText, nonEmptyTrimmed, parseJson } from '@/foundation/values/json-values'
import { recordReader } from '@/foundation/values/record-reader'
import { ApiError } from '../../core/api-error'
import { notePathParts, type ReadManifest, readManifest } from '../program/program-manifest'
import type { Origin } from '../program/program-store'
import { isSignatureOf, type Publisher } from './publishers'

interface PackageLimits {
  /** Begins the sentence that refuses it. */
  name: string
  files: number
  bytes: number
}

/** What anybody may send. */
export const PACKAGE_LIMITS: PackageLimits = {
  name: 'The package',
  files: 500,
  bytes: 20 * 1024 * 1024,
}
const ORIGIN = 'origin.json'
const DATA = 'data/'

export type Files = Map<string, Uint8Array>

export interface PackageContent {
  program: Files
  data: Files
  /** Of the program alone. */
  digest: string
  /** The name under which it was packed, if one is told. */
  pkg?: string
  /** Absent where nobody has signed it, or the signature is wrong. */
  origin?: PackageOrigin
  /**
   * Of a backup: what the server had as the program's origin. Nothing proves it: whoever can write here can
   * change the installed program itself.
   */
  cameFrom?: Origin
}

export interface ProgramPackage extends PackageContent, ReadManifest {
  /** What the program is called unless the user wants another name. */
  pkg: string
}

/** Says who published a program, under which name, and proves it. */
export interface PackageOrigin {
  pkg: string
  ns: string
  publicKey: string
  signature: string
}

const refuse = (message: string) => new ApiError(422, message, 'OPK_INVALID')

/** The same for the same program files, whatever order they came in. */
export function digestOf(program: Files): string {
  const digest = createHash('sha256')
  for (const path of [...program.keys()].sort()) {
    const content = program.get(path) ?? new Uint8Array()
    digest.update(`${path}\n${content.length}\n`).update(content)
  }
  return digest.digest('hex')
}

const signedText = ({ pkg, ns }: Pick<PackageOrigin, 'pkg' | 'ns'>, digest: string) =>
  `${pkg}\n${ns}\n${digest}`

/** A publisher's signature under their own program. */
export function signProgram(
  pkg: string,
  digest: string,
  { ns, publicKey, sign }: Publisher,
): PackageOrigin {
  return { pkg, ns, publicKey, signature: sign(signedText({ pkg, ns }, digest)) }
}

/** Fails where it would hold more than can be read again. */
export function writePackage(
  { program, data }: Pick<ProgramPackage, 'program' | 'data'>,
  origin: PackageOrigin & Pick<PackageContent, 'cameFrom'>,
  limits = PACKAGE_LIMITS,
): Uint8Array {
  const files = {
    ...Object.fromEntries(program),
    ...Object.fromEntries([...data].map(([path, content]) => [DATA + path, content])),
    [ORIGIN]: strToU8(JSON.stringify(origin)),
  }
  const check = fileCheck(limits)
  for (const [path, content] of Object.entries(files)) check(path, content.length)
  return zipSync(files)
}

/** A program that may be installed. */
export function readPackage(bytes: Uint8Array): ProgramPackage {
  const content = readContent(bytes)
  const manifestText = content.program.get('manifest.json')
  if (!manifestText) throw refuse('This is no mini program: manifest.json is missing')
  const read = readManifest(strFromU8(manifestText))
  const pkg = content.pkg ?? packageNameFor(read)
  if (!isValidMiniprogPackageName(pkg)) throw refuse(`"${pkg}" is no name for a package`)
  return { ...read, ...content, pkg }
}

const readOrigin = recordReader<Origin>(
  { publisher: asText, ns: asText, digest: asText },
  { pkg: asText, signature: asText },
)

/** Whatever state the program is in. */
export function readContent(bytes: Uint8Array, limits = PACKAGE_LIMITS): PackageContent {
  const files = unpack(bytes, limits)
  const originText = files.get(ORIGIN)
  const told = asPlainObject(originText && parseJson(strFromU8(originText))) ?? {}
  files.delete(ORIGIN)
  const program: Files = new Map()
  const data: Files = new Map()
  for (const [path, content] of files) {
    if (path.startsWith(DATA)) data.set(path.slice(DATA.length), content)
    else program.set(path, content)
  }
  const digest = digestOf(program)
  const pkg = nonEmptyTrimmed(told.pkg)
  const origin = {
    pkg: pkg ?? '',
    ns: asText(told.ns) ?? '',
    publicKey: asText(told.publicKey) ?? '',
    signature: asText(told.signature) ?? '',
  }
  const isSigned = isSignatureOf(origin.publicKey, signedText(origin, digest), origin.signature)
  const cameFrom = readOrigin(told.cameFrom)
  return { program, data, digest, pkg, origin: isSigned ? origin : undefined, cameFrom }
}

/** Refuses files that lead elsewhere, and those that come after all that fits. */
const fileCheck =
  ({ name, files, bytes }: PackageLimits) =>
  (path: string, size: number): void => {
    files -= 1
    bytes -= size
    if (files < 0 || bytes < 0) throw refuse(`${name} is too large`)
    if (notePathParts(path)?.join('/') === path) return
    throw refuse(`${name} holds a file that leads out of it: ${path}`)
  }

function unpack(bytes: Uint8Array, limits: PackageLimits): Files {
  const checkAnnounced = fileCheck(limits)
  let entries: Record<string, Uint8Array>
  try {
    entries = unzipSync(bytes, {
      filter({ name, originalSize }) {
        if (name.endsWith('/')) return false
        checkAnnounced(name, originalSize)
        return true
      },
    })
  } catch (error) {
    throw error instanceof ApiError ? error : refuse('This is no package file, or it is damaged')
  }
  // Entries may lie about their size.
  const check = fileCheck(limits)
  for (const [path, content] of Object.entries(entries)) check(path, content.length)
  return new Map(Object.entries(entries))
}

/** The same name always gives the same: the next version has to meet the installed one. */
function packageNameFor({ manifest: { name }, errors }: ReadManifest): string {
  const text = typeof name === 'object' ? name.en : name
  if (!text) throw refuse(`This is no mini program: ${errors.join(', ')}`)
  const letters = text.normalize('NFD').replace(/\p{M}/gu, '').toLowerCase()
  const plain = letters
    .replace(/[^a-z0-9]+/g, '-')
    .replace(/^[^a-z]+|-+$/g, '')
    .slice(0, 40)
  // Without its Chinese, a name may be that of another program.
  const isWhole = !/[^\P{L}a-z]/u.test(letters)
  if (isWhole && isValidMiniprogPackageName(plain)) return plain
  return `program-${createHash('sha256').update(text).digest('hex').slice(0, 8)}`
}
