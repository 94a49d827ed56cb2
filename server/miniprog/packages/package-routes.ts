import { MINIPROG_API_BASE } from '@/api/miniprog/requests'
import { asText, nonEmptyTrimmed } from '@/foundation/values/json-values'
import { readBody, requiredText } from '../../core/request-body'
import type { ServerCore } from '../../core/server-core'
import { languageOf } from '../program/program-routes'
import type { ProgramStore } from '../program/program-store'
import type { Backups } from './backups'
import { readPackage } from './package-file'
import type { PackageImport } from './package-import'
import type { Publishers } from './publishers'

interface PackageParts {
  programs: ProgramStore
  publishers: Publishers
  backups: Backups
  packages: PackageImport
}

/** Programs as files: coming in, kept as backups, and who publishes them. */
export function registerPackages(
  { signedIn }: Pick<ServerCore, 'signedIn'>,
  { programs, publishers, backups, packages }: PackageParts,
): void {
  signedIn.post(`${MINIPROG_API_BASE}/import`, async (c) => {
    const incoming = readPackage(new Uint8Array(await c.req.arrayBuffer()))
    const app = packages.import(c.var.account, incoming, {
      as: nonEmptyTrimmed(c.req.query('as')),
      upgrade: c.req.query('upgrade'),
      acceptRisk: c.req.query('acceptRisk') === '1',
      language: languageOf(c),
    })
    return c.json({ app })
  })

  signedIn.get(`${MINIPROG_API_BASE}/backup`, (c) => {
    const { account } = c.var
    const list = backups.list(account, nonEmptyTrimmed(c.req.query('pkg')))
    return c.json({ schedule: backups.scheduleOf(account), backups: list })
  })

  signedIn.put(`${MINIPROG_API_BASE}/backup`, async (c) =>
    c.json({ schedule: backups.changeSchedule(c.var.account, await readBody(c)) }),
  )

  signedIn.post(`${MINIPROG_API_BASE}/backup`, async (c) => {
    const pkg = nonEmptyTrimmed((await readBody(c)).pkg)
    if (!pkg) return c.json(backups.backUpAll(c.var.account, 'manual'))
    backups.backUp(c.var.account, programs.get(c.var.account.id, pkg).pkg, 'manual')
    return c.json({ backedUp: [pkg], skipped: 0, errors: [] })
  })

  signedIn.post(`${MINIPROG_API_BASE}/backup/restore`, async (c) =>
    c.json(backups.restore(c.var.account, requiredText(await readBody(c), 'path'))),
  )

  signedIn.get(`${MINIPROG_API_BASE}/publisher`, (c) =>
    c.json({ publisher: publishers.about(c.var.account) }),
  )

  signedIn.put(`${MINIPROG_API_BASE}/publisher`, async (c) => {
    publishers.rename(c.var.account, asText((await readBody(c)).handle) ?? '')
    return c.json({ publisher: publishers.about(c.var.account) })
  })
}
