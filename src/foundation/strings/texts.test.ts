import { expect, it } from 'vitest'
import { EN_STRINGS, type TextKey, ZH_STRINGS } from '.'
import type { TextTable } from './text-table'

const tables = Object.values(
  import.meta.glob<Record<string, TextTable>>(['./**/*-texts.ts', '!./screen-texts.ts'], {
    eager: true,
  }),
).flatMap((module) => Object.values(module))
const sources = import.meta.glob<string>('/src/**/*.{ts,tsx}', {
  eager: true,
  query: '?raw',
  import: 'default',
})

const placeholdersOf = (text: string) => [...new Set(text.match(/\{\w+\}/g))].sort()

it('has every text in both languages, with the same placeholders', () => {
  const faulty = tables
    .flatMap((table) => Object.entries(table))
    .filter(
      ([, [english, chinese]]) =>
        !english.trim() ||
        !chinese.trim() ||
        placeholdersOf(english).join() !== placeholdersOf(chinese).join(),
    )
  expect(faulty).toEqual([])
})

it('keeps every key in one table, and every table in the dictionaries', () => {
  const keys = tables.flatMap((table) => Object.keys(table)).sort()
  expect(keys).toEqual(Object.keys(EN_STRINGS).sort())
  expect(keys).toEqual(Object.keys(ZH_STRINGS).sort())
})

it('has a text for every value that completes a key', () => {
  const families: [prefix: string, values: string][] = [
    ['settings.palette.', 'violet sky mint peach mist'],
    ['automation.weekday.', '0 1 2 3 4 5 6'],
    ['settings.cloud_secrets.leak.status.', 'open secured rotated dismissed'],
    ['cloud_jobs.state.', 'ok failed cancelled incomplete paused review'],
    ['cloud_jobs.stop.', 'rounds wall restart credits review network'],
    ['cloud_jobs.action.', 'start pause resume cancel'],
    [
      'cloud_jobs.action.',
      'start.hint pause.hint resume.hint cancel.hint review_cancel.hint review_resume.hint',
    ],
    ['permission.op.', 'list read write delete network exec'],
    ['permission.desc.vault_', 'list read write delete access'],
    ['permission.desc.vault_root_', 'list read write delete access'],
    ['pack.layout.', 'browse gallery sequence sheet'],
    [
      'credit_grant.error.',
      'CLAIM_ALREADY_DONE CLAIM_EXPIRED CLAIM_NOT_FOUND CLAIM_NOT_YET CLAIM_REVOKED',
    ],
    ['memory_cards.key.', 'name language timezone location occupation birthday'],
    [
      'memory_cards.action.',
      'add update retract user_add user_edit user_delete undo tidy_update tidy_retract',
    ],
    [
      'paperclip.boundary.',
      `enabled disabled inboundOn inboundOff outboundOn outboundOff dailyWakes perIssueWakes
       dailyActions commentChars requestersListed requestersAny targetsListed targetsAny
       createIssuesOn createIssuesOff dispositionDone dispositionHandback webhookAuth
       untrustedContent noInteractiveTools homeOnly repliesPerWake noRejectComments selfLoop
       repairAbsorbed oneAtATime keyEncrypted network`,
    ],
  ]
  const keys = families.flatMap(([prefix, values]) =>
    values.split(/\s+/).map((value) => prefix + value),
  )
  expect(keys.filter((key) => !(key in EN_STRINGS))).toEqual([])
})

it('is never looked up without the variables that its text needs', () => {
  // The compiler already refuses an unknown key; a bare "{count}" on screen it cannot see.
  const lookup = /\bt\(\s*'([\w.]+)'\s*(?:,\s*\{([^{}]*)\}\s*)?,?\s*\)/g
  const faulty = Object.entries(sources).flatMap(([file, source]) =>
    [...source.matchAll(lookup)].flatMap(([, key = '', variables = '']) =>
      placeholdersOf(EN_STRINGS[key as TextKey] ?? '')
        .filter((placeholder) => !new RegExp(`\\b${placeholder.slice(1, -1)}\\b`).test(variables))
        .map((placeholder) => `${file}: ${key} without ${placeholder}`),
    ),
  )
  expect(faulty).toEqual([])
})
