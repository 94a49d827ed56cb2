import { createHash } from 'node:crypto'
import { strFromU8, strToU8, unzipSync, zipSync } from 'fflate'
import { isValidMiniprogPackageName } from '@/api/miniprog/package-names'
import { asPlainObject, asText, nonEmptyTrimmed, parseJson } from '@/foundation/values/json-values'
import { ApiError } from '../../core/api-error'
import { notePathParts, type ReadManifest, readManifest } from '../program/program-manifest'
import { isSignatureOf, type Publisher } from './publishers'

const MAX_FILES = 500
const MAX_BYTES = 20 * 1024 * 1024
/** Says who published the package, and proves it. */
const ORIGIN = 'origin.json'
const DATA = 'data/'

export type Files = Map<string, Uint8Array>

export interface ProgramPackage extends ReadManifest {
  /** What the program is called unless the user wants another name. */
  pkg: string
  program: Files
  data: Files
  digest: string
  /** Absent where nobody has signed it, or the signature is wrong. */
  publisher?: Pick<Publisher, 'ns' | 'publicKey'>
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

export function writePackage(
  pkg: string,
  { program, data }: Pick<ProgramPackage, 'program' | 'data'>,
  publisher: Publisher,
): Uint8Array {
  const { ns, publicKey, sign } = publisher
  const origin = { pkg, ns, publicKey, signature: sign(`${pkg}\n${ns}\n${digestOf(program)}`) }
  return zipSync({
    ...Object.fromEntries(program),
    ...Object.fromEntries([...data].map(([path, content]) => [DATA + path, content])),
    [ORIGIN]: strToU8(JSON.stringify(origin)),
  })
}

export function readPackage(bytes: Uint8Array): ProgramPackage {
  const files = unpack(bytes)
  const originText = files.get(ORIGIN)
  const origin = asPlainObject(originText && parseJson(strFromU8(originText))) ?? {}
  files.delete(ORIGIN)
  const program: Files = new Map()
  const data: Files = new Map()
  for (const [path, content] of files) {
    if (path.startsWith(DATA)) data.set(path.slice(DATA.length), content)
    else program.set(path, content)
  }
  const manifestText = program.get('manifest.json')
  if (!manifestText) throw refuse('This is no mini program: manifest.json is missing')
  const read = readManifest(strFromU8(manifestText))

  const digest = digestOf(program)
  const pkg = nonEmptyTrimmed(origin.pkg) ?? packageNameFor(read)
  if (!isValidMiniprogPackageName(pkg)) throw refuse(`"${pkg}" is no name for a package`)
  const ns = asText(origin.ns) ?? ''
  const publicKey = asText(origin.publicKey) ?? ''
  const isSigned = isSignatureOf(publicKey, `${pkg}\n${ns}\n${digest}`, asText(origin.signature))
  return {
    ...read,
    pkg,
    program,
    data,
    digest,
    publisher: isSigned ? { ns, publicKey } : undefined,
  }
}

/** Entries may lead elsewhere and lie about their size. */
function unpack(bytes: Uint8Array): Files {
  let announced = 0
  let count = 0
  let entries: Record<string, Uint8Array>
  try {
    entries = unzipSync(bytes, {
      filter: ({ name, originalSize }) => {
        announced += originalSize
        count += 1
        if (announced > MAX_BYTES || count > MAX_FILES) throw refuse('The package is too large')
        return !name.endsWith('/')
      },
    })
  } catch (error) {
    throw error instanceof ApiError ? error : refuse('This is no package file, or it is damaged')
  }
  const files: Files = new Map()
  let total = 0
  for (const [name, content] of Object.entries(entries)) {
    total += content.length
    if (total > MAX_BYTES) throw refuse('The package is too large')
    const path = notePathParts(name)?.join('/')
    if (!path || path !== name)
      throw refuse(`The package holds a file that leads out of it: ${name}`)
    files.set(path, content)
  }
  return files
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
