import type { MiniprogCapabilityItem, MiniprogCapabilityReport } from '@/miniprog/service/records'
import { denied } from '../calls/program-call'
import { type PlainCapability, type ProgramManifest, textIn } from './program-manifest'
import type { Program } from './program-store'

/** What the user agrees to: a version that asks for the same needs no new answer. */
const needsOf = ({ capabilities, net, vault, secrets }: ProgramManifest): string =>
  JSON.stringify([
    capabilities.map(({ name }) => name),
    net?.domains,
    vault.map(({ path, access }) => [path, access]),
    secrets.map(({ name, domains }) => [name, domains]),
  ])

const asksForNothing = ({ capabilities, net, vault, secrets }: ProgramManifest) =>
  !capabilities.length && !net && !vault.length && !secrets.length

const isConfirmed = ({ manifest, record }: Program, host: 'web' | 'desktop') =>
  asksForNothing(manifest) || record.confirmed[host] === needsOf(manifest)

export function confirmHost(program: Program, host: 'web' | 'desktop'): void {
  program.record.confirmed[host] = needsOf(program.manifest)
  program.record.lastHost = host
  program.save()
}

/** Nothing that costs, reaches out or goes on by itself runs before the user has agreed to it. */
export function requireCapability(
  program: Program,
  name: PlainCapability | 'net' | 'secret',
): void {
  const { manifest } = program
  const isDeclared =
    name === 'net' || name === 'secret'
      ? Boolean(manifest.net)
      : manifest.capabilities.some((need) => need.name === name)
  if (!isDeclared) throw denied(`manifest.json doesn't ask for "${name}"`)
  if (isConfirmed(program, 'web') || isConfirmed(program, 'desktop')) return
  throw denied('The user has not agreed to run this version yet')
}

interface ReportFacts {
  host: 'web' | 'desktop'
  language: 'en' | 'zh'
  /** Whether the slot of a secret has a value. */
  isSet: (secret: ProgramManifest['secrets'][number]) => boolean
}

export function capabilityReport(
  program: Program,
  { host, language, isSet }: ReportFacts,
): MiniprogCapabilityReport {
  const { manifest, record } = program
  const { capabilities, net, vault, secrets } = manifest
  const reasonOf = (need: { reason?: Parameters<typeof textIn>[1] }) =>
    textIn(language, need.reason)
  const items: MiniprogCapabilityItem[] = [
    ...capabilities.map((need) => ({
      name: need.name,
      status: need.name === 'task' && !record.orbelId ? ('setup' as const) : ('ok' as const),
      reason: reasonOf(need),
      ...(need.name === 'task' && !record.orbelId && { note: 'vm_orbel' }),
    })),
    ...vault.map((need) => {
      const grant = record.grants.find(({ pathPrefix }) => pathPrefix === need.path)
      const isOpen = grant !== undefined && (need.access === 'read' || grant.access === 'write')
      return {
        name: 'vault',
        status: 'ok' as const,
        reason: reasonOf(need),
        path: need.path,
        access: need.access,
        ...(!isOpen && { note: 'grant_on_use' }),
      }
    }),
    ...secrets.map((need) => ({
      name: 'secret',
      status: isSet(need) ? ('ok' as const) : ('setup' as const),
      reason: reasonOf(need),
      secret: need.name,
      label: textIn(language, need.label) || undefined,
      login: need.login?.host,
      domains: need.login ? undefined : need.domains,
      ...(!isSet(need) && { note: need.login ? 'secret_login_desktop' : 'secret_missing' }),
    })),
  ]
  if (net) {
    const { domains, local } = net
    items.push({
      name: 'net',
      status: local && host === 'web' ? 'missing' : 'ok',
      reason: reasonOf(net),
      domains,
      ...(local && { note: 'net_local' }),
    })
  }
  return {
    host,
    lastHost: record.lastHost ?? null,
    allowed: manifest.hosts.includes(host) && !(net?.local && host === 'web'),
    needsConfirm: !isConfirmed(program, host),
    degraded: items.some(({ status }) => status === 'missing'),
    items,
  }
}
