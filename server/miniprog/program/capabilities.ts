import type { MiniprogCapabilityItem, MiniprogCapabilityReport } from '@/miniprog/service/records'
import { isOpenTo } from '../calls/vault-calls'
import { isAgreedTo } from './agreements'
import { type ProgramManifest, textIn } from './program-manifest'
import type { Program, ProgramHost } from './program-store'

interface ReportFacts {
  host: ProgramHost
  language: 'en' | 'zh'
  /** Whether the slot of a secret has a value. */
  isSet: (secret: ProgramManifest['secrets'][number]) => boolean
}

export function capabilityReport(
  program: Program,
  { host, language, isSet }: ReportFacts,
): MiniprogCapabilityReport {
  const { manifest, record, updatedAt } = program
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
    ...vault.map((need) => ({
      name: 'vault',
      status: 'ok' as const,
      reason: reasonOf(need),
      path: need.path,
      access: need.access,
      ...(!isOpenTo(program, need.path, need.access) && { note: 'grant_on_use' }),
    })),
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
    updatedAt,
    host,
    lastHost: record.lastHost ?? null,
    allowed: manifest.hosts.includes(host) && !(net?.local && host === 'web'),
    needsConfirm: !isAgreedTo(program, host),
    degraded: items.some(({ status }) => status === 'missing'),
    items,
  }
}
