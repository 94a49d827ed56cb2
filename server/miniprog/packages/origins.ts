import type { Origin, Program } from '../program/program-store'
import { type PackageContent, type PackageOrigin, signProgram } from './package-file'
import type { Publisher } from './publishers'

/** What the server keeps of where a program came from. */
export const originOf = ({ origin, digest }: PackageContent): Origin => ({
  publisher: origin?.publicKey ?? '',
  ns: origin?.ns ?? '',
  digest,
  ...(origin && { pkg: origin.pkg, signature: origin.signature }),
})

/** The key of whoever may update the program without a warning; empty where nobody knows them. */
export const ownerOf = ({ origin }: { origin?: Origin }, user: Publisher): string =>
  // What the user's orbels have made has no origin but the user.
  origin ? origin.publisher : user.publicKey

/** Its publisher's own signature while its files are as they came, else that of the user. */
export function signatureOf(
  { pkg, record: { origin } }: Program,
  digest: string,
  user: Publisher,
): PackageOrigin {
  if (!origin?.pkg || !origin.signature || origin.digest !== digest) {
    return signProgram(pkg, digest, user)
  }
  const { publisher, ns, signature } = origin
  return { pkg: origin.pkg, ns, publicKey: publisher, signature }
}

/** What the user has given to one publisher's program is for no other. */
export const newTrust = () => ({ grants: [], secretBindings: {}, agreements: [] })
