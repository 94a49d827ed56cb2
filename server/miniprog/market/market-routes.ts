import { strToU8 } from 'fflate'
import { MINIPROG_API_BASE } from '@/api/miniprog/requests'
import { asText, nonEmptyTrimmed } from '@/foundation/values/json-values'
import type { MarketItem, MarketPermission } from '@/miniprog/service/records'
import type { Account } from '../../account/accounts'
import { ApiError } from '../../core/api-error'
import { readBody } from '../../core/request-body'
import type { ServerCore } from '../../core/server-core'
import { programFiles } from '../packages/installed-files'
import {
  digestOf,
  type ProgramPackage,
  readPackage,
  signProgram,
  writePackage,
} from '../packages/package-file'
import type { PackageImport } from '../packages/package-import'
import type { Publishers } from '../packages/publishers'
import { trialDocument } from '../page/page-document'
import { textIn } from '../program/program-manifest'
import { languageOf } from '../program/program-routes'
import type { ProgramStore } from '../program/program-store'
import { SAMPLE_PROGRAMS, sampleProgram } from '../sample-programs'
import { MARKET_ENTRIES } from './market-entries'

const BASE = `${MINIPROG_API_BASE}/market`

interface MarketParts {
  programs: ProgramStore
  packages: PackageImport
  publishers: Publishers
}

/** The programs that come with the server, for everybody to try and install. */
export function registerMarket(
  { signedIn }: Pick<ServerCore, 'signedIn'>,
  { programs, packages, publishers }: MarketParts,
): void {
  function packageOf(pkg: string, withSeed = false): ProgramPackage {
    const entry = SAMPLE_PROGRAMS.includes(pkg) ? MARKET_ENTRIES[pkg] : undefined
    if (!entry) throw new ApiError(404, `The market has no "${pkg}"`, 'NOT_FOUND')
    const program = new Map([...sampleProgram(pkg)].map(([path, text]) => [path, strToU8(text)]))
    const seed = Object.entries(withSeed ? entry.seed : {})
    const data = new Map(seed.map(([name, value]) => [name, strToU8(JSON.stringify(value))]))
    const origin = signProgram(pkg, digestOf(program), publishers.official())
    return readPackage(writePackage({ program, data }, origin))
  }

  function itemOf(account: Account, pkg: string, language: 'en' | 'zh'): MarketItem {
    const { manifest, digest } = packageOf(pkg)
    const official = publishers.official().publicKey
    const installed = programs.names(account.id).flatMap((name) => {
      const { record, files, manifest: own } = programs.get(account.id, name)
      const fromMarket = record.origin?.publisher === official
      if (name !== pkg && !(fromMarket && own.name === manifest.name)) return []
      const now = digestOf(programFiles(files, name))
      return [
        {
          pkg: name,
          fromMarket,
          update: fromMarket && record.origin?.digest !== digest,
          modified: fromMarket && record.origin?.digest !== now,
        },
      ]
    })
    return {
      pkg,
      name: textIn(language, manifest.name),
      icon: MARKET_ENTRIES[pkg]?.icon ?? '🧩',
      version: manifest.version,
      tagline: textIn('zh', manifest.description),
      taglineEn: textIn('en', manifest.description),
      installed,
    }
  }

  signedIn.get(BASE, (c) =>
    c.json({ apps: SAMPLE_PROGRAMS.map((pkg) => itemOf(c.var.account, pkg, languageOf(c))) }),
  )

  signedIn.get(`${BASE}/:pkg`, (c) => {
    const pkg = c.req.param('pkg')
    const language = languageOf(c)
    const { manifest } = packageOf(pkg)
    const { readme = '', changelog = '', seed = {} } = MARKET_ENTRIES[pkg] ?? {}
    const permissions: MarketPermission[] = [
      ...manifest.capabilities.map((need) => ({ kind: 'capability' as const, ...need })),
      ...(manifest.net ? [{ kind: 'capability' as const, name: 'net', ...manifest.net }] : []),
      ...manifest.vault.map((need) => ({ kind: 'vault' as const, name: need.path, ...need })),
      ...manifest.secrets.map((need) => ({ kind: 'secret' as const, ...need })),
    ].map(({ kind, name, reason }) => ({ kind, name, reason: textIn(language, reason) }))
    const values = Object.values(seed)
    const app = {
      ...itemOf(c.var.account, pkg, language),
      readme: textIn(language, readme),
      changelog: textIn(language, changelog),
      permissions,
      seed: {
        files: values.length,
        rows: values.reduce<number>(
          (sum, value) => sum + (Array.isArray(value) ? value.length : 1),
          0,
        ),
      },
    }
    return c.json({ app })
  })

  signedIn.get(`${BASE}/:pkg/trial`, (c) => {
    const pkg = c.req.param('pkg')
    const { manifest, program, digest } = packageOf(pkg)
    const page = nonEmptyTrimmed(c.req.query('name')) ?? manifest.pages[0] ?? ''
    const content = manifest.pages.includes(page) ? program.get(`pages/${page}.html`) : undefined
    if (!content) throw new ApiError(404, `There is no page "${page}"`, 'NOT_FOUND')
    const text = new TextDecoder().decode(content)
    const document = trialDocument(text, MARKET_ENTRIES[pkg]?.seed ?? {})
    return c.json({ page, updatedAt: digest, ...document })
  })

  signedIn.get(`${BASE}/:pkg/upgrade`, (c) => {
    const { account } = c.var
    const pkg = c.req.param('pkg')
    const installed = programs.get(account.id, pkg)
    const upgrade = packages.report(account, installed, packageOf(pkg), languageOf(c))
    return c.json({ upgrade })
  })

  signedIn.post(`${BASE}/:pkg/install`, async (c) => {
    const body = await readBody(c)
    const incoming = packageOf(c.req.param('pkg'), body.seed === true)
    const wishes = { as: nonEmptyTrimmed(body.as), acceptRisk: false, language: languageOf(c) }
    return c.json({ app: packages.import(c.var.account, incoming, wishes) })
  })

  signedIn.post(`${BASE}/:pkg/upgrade`, async (c) => {
    const pkg = c.req.param('pkg')
    const { token, acceptRisk } = await readBody(c)
    const wishes = {
      upgrade: asText(token) ?? '',
      acceptRisk: acceptRisk === true,
      language: languageOf(c),
    }
    const app = packages.import(c.var.account, packageOf(pkg), wishes)
    return c.json({ app: { pkg, ...app } })
  })
}
