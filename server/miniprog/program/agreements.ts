import { ApiError } from '../../core/api-error'
import { denied, type ProgramCall } from '../calls/program-call'
import type { PlainCapability, ProgramManifest } from './program-manifest'
import type { Agreement, Program, ProgramHost, Rights } from './program-store'

/** How many versions keep their rights: somebody may still have a page of an older one open. */
const KEPT_AGREEMENTS = 20

/** Who wants something: a page of the version named, or else the program as it is now. */
type Caller = Pick<ProgramCall, 'program' | 'version'>

const wishesOf = ({ capabilities, net, vault, secrets }: ProgramManifest): Rights => ({
  capabilities: capabilities.map(({ name }) => name),
  domains: net?.domains ?? [],
  vault: vault.map(({ path, access }) => ({ path, access })),
  secrets: secrets.map(({ name, domains }) => ({ name, domains })),
})

const asksForNothing = (wishes: Rights) => Object.values(wishes).every((list) => !list.length)

/** It gets at no notes, and nothing leaves it: neither for a site nor for a model. */
const keepsToItself = ({ capabilities, ...others }: Rights) =>
  asksForNothing({ capabilities: [], ...others }) &&
  capabilities.every((capability) => capability === 'timer')

const agreementTo = ({ updatedAt, manifest }: Program, host: ProgramHost): Agreement => ({
  version: updatedAt,
  host,
  rights: wishesOf(manifest),
})

const isSame = (a: Rights, b: Rights) => JSON.stringify(a) === JSON.stringify(b)

/** The user isn't asked again, nor does a timer stop, because the server is a newer one. */
export function takeOverAgreements(program: Program): void {
  const { record, manifest } = program
  if (!record.confirmed) return
  const { capabilities, net, vault, secrets } = manifest
  const needs = JSON.stringify([
    capabilities.map(({ name }) => name),
    net?.domains,
    vault.map(({ path, access }) => [path, access]),
    secrets.map(({ name, domains }) => [name, domains]),
  ])
  const hosts = (['web', 'desktop'] as const).filter((host) => record.confirmed?.[host] === needs)
  record.agreements ??= hosts.map((host) => agreementTo(program, host))
  delete record.confirmed
  program.save()
}

/** Other files may do other things with the same rights: only harmless ones need no new answer. */
export function isAgreedTo({ manifest, updatedAt, record }: Program, on?: ProgramHost): boolean {
  const wishes = wishesOf(manifest)
  if (asksForNothing(wishes)) return true
  return (record.agreements ?? []).some(
    ({ version, host, rights }) =>
      (!on || host === on) &&
      (version === updatedAt || (keepsToItself(wishes) && isSame(rights, wishes))),
  )
}

/** Keeps what the user is told now: they may answer when the files are others. */
export function recordReport(program: Program, host: ProgramHost): void {
  const { record, updatedAt } = program
  if (record.told?.[host]?.version === updatedAt) return
  const told = agreementTo(program, host)
  record.told = { ...record.told, [host]: told }
  if (isAgreedTo(program, host)) keep(program, told)
  program.save()
}

/** The user runs this version on the host; without one, the version that they were told of last. */
export function confirmHost(program: Program, host: ProgramHost, version?: string): void {
  const { record, updatedAt } = program
  const agreement = version === undefined ? record.told?.[host] : agreementTo(program, host)
  if (!agreement || (version ?? updatedAt) !== updatedAt) {
    throw new ApiError(409, 'The program has changed meanwhile', 'VERSION_CHANGED')
  }
  keep(program, agreement)
  record.lastHost = host
  program.save()
}

function keep({ record }: Program, agreement: Agreement): void {
  const { version, host } = agreement
  const others = (record.agreements ?? []).filter(
    (known) => known.version !== version || known.host !== host,
  )
  record.agreements = [agreement, ...others].slice(0, KEPT_AGREEMENTS)
}

/** Nothing that costs, reaches out or gets at notes happens before the user has agreed to it. */
export function rightsOf({ program, version = program.updatedAt }: Caller): Rights {
  const agreement = program.record.agreements?.find((known) => known.version === version)
  if (agreement) return agreement.rights
  if (version === program.updatedAt && isAgreedTo(program)) return wishesOf(program.manifest)
  throw denied('This program has changed. Open it anew, and look at what it asks for')
}

export function requireCapability(caller: Caller, name: PlainCapability): void {
  if (rightsOf(caller).capabilities.includes(name)) return
  throw denied(`manifest.json doesn't ask for "${name}"`)
}
