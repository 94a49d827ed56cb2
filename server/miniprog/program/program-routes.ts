import type { Context } from 'hono'
import { MINIPROG_API_BASE } from '@/api/miniprog/requests'
import { localTimeZone } from '@/foundation/time/zoned-time'
import { asPlainObject, asText, nonEmptyTrimmed, oneOf } from '@/foundation/values/json-values'
import { readVersion } from '@/miniprog/service/record-readers'
import type { Account } from '../../account/accounts'
import { ApiError } from '../../core/api-error'
import { inUserLanguage } from '../../core/pages/language'
import { readBody, requiredText } from '../../core/request-body'
import type { ServerCore } from '../../core/server-core'
import { modelName } from '../../model/model-list'
import { OrbelStore } from '../../orbels/orbel-store'
import { testProgram } from '../authoring/program-tests'
import { dataFolderIn } from '../calls/data-folder'
import { invalid, type ProgramCall } from '../calls/program-call'
import type { ProgramCalls } from '../calls/program-calls'
import { pageDocument } from '../page/page-document'
import type { ProgramTasks } from '../tasks/program-tasks'
import { confirmHost, recordReport } from './agreements'
import { capabilityReport } from './capabilities'
import { grantableFolder, textIn } from './program-manifest'
import type { ProgramSecrets } from './program-secrets'
import { PROGRAM_DATA, type Program, type ProgramHost, type ProgramStore } from './program-store'

const BASE = `${MINIPROG_API_BASE}/apps`

const CAPABILITIES = ['ai', 'task', 'timer', 'vault', 'net', 'secret', 'data']

export const languageOf = (c: Context) => inUserLanguage(c, 'en', 'zh')

/** What every program has: its bundle, its pages, its calls, and what the user sets for it. */
export function registerPrograms(
  core: ServerCore,
  {
    programs,
    secrets,
    calls,
    tasks,
  }: {
    programs: ProgramStore
    secrets: ProgramSecrets
    calls: ProgramCalls
    tasks: ProgramTasks
  },
): void {
  const { signedIn } = core
  const orbels = new OrbelStore(core)

  signedIn.get(BASE, (c) => {
    const language = languageOf(c)
    const apps = programs.names(c.var.account.id).map((pkg) => {
      const { manifest, errors } = programs.get(c.var.account.id, pkg)
      const { version, hosts, name, description } = manifest
      return {
        pkg,
        name: textIn(language, name) || undefined,
        description: textIn(language, description),
        version,
        hosts,
        errors,
      }
    })
    return c.json({ apps })
  })

  signedIn.get(`${BASE}/:pkg`, (c) => {
    const { pkg, manifest, updatedAt, record, errors } = programs.get(
      c.var.account.id,
      c.req.param('pkg'),
    )
    const { name, version, pages, hosts, net, secrets: needs } = manifest
    if (pages.length === 0) throw new ApiError(409, errors.join('\n'), 'PROGRAM_BROKEN')
    return c.json({
      manifest: {
        pkg,
        name: textIn(languageOf(c), name) || pkg,
        version,
        pages,
        hosts,
        permissions: {
          net: { local: net?.local },
          secrets: needs.map((need) => ({ name: need.name, login: need.login })),
        },
      },
      updatedAt,
      grants: record.grants,
      capabilities: CAPABILITIES,
    })
  })

  signedIn.get(`${BASE}/:pkg/page`, (c) => {
    const program = programs.get(c.var.account.id, c.req.param('pkg'))
    const page = c.req.query('name') ?? ''
    const content = program.manifest.pages.includes(page) ? program.page(page) : undefined
    if (content === undefined) throw new ApiError(404, `There is no page "${page}"`, 'NOT_FOUND')
    return c.json({ page, updatedAt: program.updatedAt, ...pageDocument(content) })
  })

  signedIn.post(`${BASE}/:pkg/call`, async (c) => {
    const { account } = c.var
    const body = await readBody(c)
    const program = programs.get(account.id, c.req.param('pkg'))
    const call: ProgramCall = {
      account,
      program,
      version: readVersion(body.updatedAt),
      data: dataFolderIn(program.files, `${PROGRAM_DATA}/${program.pkg}`),
      params: asPlainObject(body.params) ?? {},
      tz: asText(asPlainObject(body.context)?.tz) ?? localTimeZone(),
      language: languageOf(c),
    }
    return c.json(await calls.run(requiredText(body, 'method'), call))
  })

  signedIn.get(`${BASE}/:pkg/capabilities`, (c) => {
    const { id } = c.var.account
    const program = programs.get(id, c.req.param('pkg'))
    const host = hostOf(c.req.query('host'))
    recordReport(program, host)
    const report = capabilityReport(program, {
      host,
      language: languageOf(c),
      isSet: (slot) => secrets.isSet(id, program, slot),
    })
    return c.json(report)
  })

  signedIn.post(`${BASE}/:pkg/capabilities`, async (c) => {
    const { host, updatedAt } = await readBody(c)
    const program = programs.get(c.var.account.id, c.req.param('pkg'))
    confirmHost(program, hostOf(host), readVersion(updatedAt))
    return c.json({})
  })

  signedIn.post(`${BASE}/:pkg/grants`, async (c) => {
    const program = programs.get(c.var.account.id, c.req.param('pkg'))
    const body = await readBody(c)
    const pathPrefix = grantableFolder(body.path)
    if (!pathPrefix) throw invalid("That folder can't be opened to mini programs")
    const others = program.record.grants.filter((grant) => grant.pathPrefix !== pathPrefix)
    const access = oneOf(body.access, ['write']) ?? 'read'
    return c.json(changeGrants(program, [...others, { pathPrefix, access }]))
  })

  signedIn.delete(`${BASE}/:pkg/grants`, (c) => {
    const program = programs.get(c.var.account.id, c.req.param('pkg'))
    const path = c.req.query('path')
    const left = program.record.grants.filter(({ pathPrefix }) => pathPrefix !== path)
    return c.json(changeGrants(program, left))
  })

  const settingsOf = (account: Account, program: Program, language: 'en' | 'zh') => ({
    orbelId: program.record.orbelId ?? null,
    orbels: orbels
      .all(account)
      .filter(({ status }) => status === 'active')
      .map(({ id, name }) => ({ id, name })),
    modelId: program.record.modelId ?? null,
    // The automatic choice is the page's own.
    models: [{ name: modelName(core.settings) }],
    secrets: secrets.slotsOf(account.id, program, language),
    savedSecretNames: secrets.names(account.id),
    secretsAvailable: true,
  })

  signedIn.get(`${BASE}/:pkg/settings`, (c) => {
    const program = programs.get(c.var.account.id, c.req.param('pkg'))
    return c.json(settingsOf(c.var.account, program, languageOf(c)))
  })

  signedIn.put(`${BASE}/:pkg/settings`, async (c) => {
    const { account } = c.var
    const program = programs.get(account.id, c.req.param('pkg'))
    const { record } = program
    const body = await readBody(c)
    if ('orbelId' in body) {
      record.orbelId = nonEmptyTrimmed(body.orbelId)
      if (record.orbelId) orbels.get(account, record.orbelId)
    }
    if ('modelId' in body) record.modelId = nonEmptyTrimmed(body.modelId)
    for (const [slot, source] of Object.entries(asPlainObject(body.secretBindings) ?? {})) {
      if (!program.manifest.secrets.some(({ name }) => name === slot)) continue
      if (typeof source === 'string') record.secretBindings[slot] = source
      else delete record.secretBindings[slot]
    }
    program.save()
    return c.json(settingsOf(account, program, languageOf(c)))
  })

  signedIn.get(`${BASE}/:pkg/secrets`, (c) => {
    const program = programs.get(c.var.account.id, c.req.param('pkg'))
    return c.json({ secrets: secrets.slotsOf(c.var.account.id, program, languageOf(c)) })
  })

  signedIn.post(`${BASE}/:pkg/test`, async (c) => {
    const program = programs.get(c.var.account.id, c.req.param('pkg'))
    const context = { account: c.var.account, tz: localTimeZone(), language: languageOf(c) }
    return c.json(await testProgram(program, calls, context))
  })

  signedIn.delete(`${BASE}/:pkg/data`, (c) => {
    const { pkg, files } = programs.get(c.var.account.id, c.req.param('pkg'))
    return c.json({ dataFiles: files.remove(`${PROGRAM_DATA}/${pkg}`) })
  })

  signedIn.delete(`${BASE}/:pkg`, (c) => {
    const keepData = c.req.query('keepData') === '1'
    programs.remove(c.var.account.id, c.req.param('pkg'), { keepData })
    tasks.removeAll(c.var.account, c.req.param('pkg'))
    return c.json({})
  })
}

function hostOf(value: unknown): ProgramHost {
  const host = oneOf(value, ['web', 'desktop'])
  if (host) return host
  throw invalid('"host" must be "web" or "desktop"')
}

function changeGrants(program: Program, grants: Program['record']['grants']) {
  program.record.grants = grants
  program.save()
  return { grants }
}
