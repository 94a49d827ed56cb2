import {
  asBoolean,
  asList,
  asPlainObject,
  asText,
  type JsonObject,
  nonEmptyTrimmed,
  wholeCount,
} from '@/foundation/values/json-values'
import type { StyleTrait } from './cloud-orbel-records'
import { CloudOrbelApiError } from './cloud-orbel-request'

export interface LocalizedText {
  en: string
  zh: string
}

export interface CatalogAvatar {
  id: string
  color: string
  glyph: string
  label: LocalizedText
  imageUrl?: string | null
  cardUrl?: string | null
}

export interface SoulTemplate {
  id: string
  label: LocalizedText
  body: LocalizedText
}

export interface StyleDimension {
  id: string
  left: LocalizedText
  right: LocalizedText
}

export interface CatalogSkill {
  id: string
  label: LocalizedText
  selectable: boolean
  note?: LocalizedText
}

export interface CatalogCapability {
  supported: boolean
  note?: LocalizedText
}

const CAPABILITIES = [
  'timers',
  'nap',
  'dreaming',
  'clones',
  'customAvatarUpload',
  'memoryBrowse',
  'memoryWrite',
] as const

/** What a new orbel can be made of. */
export interface CloudOrbelCatalog {
  avatars: CatalogAvatar[]
  soulTemplates: SoulTemplate[]
  styleDimensions: StyleDimension[]
  skills: CatalogSkill[]
  soulHint: LocalizedText
  capabilities: Record<(typeof CAPABILITIES)[number], CatalogCapability> & {
    cloudButler: CatalogCapability & { modelSelection?: boolean }
  }
  limits: { maxActiveUserOrbels: number; cloudButlerDailyTurnLimit: number }
}

const DEFAULT_SOUL_HINT = {
  en: 'Describe this Orbel’s essence…',
  zh: '描述这个奥贝的本质……',
}

/** Throws when the answer offers too little to make an orbel of. */
export function normalizeCloudOrbelCatalog(answer: JsonObject): CloudOrbelCatalog {
  const avatars = readEntries(answer.avatars, readAvatar)
  const soulTemplates = readEntries(answer.soulTemplates, readSoulTemplate)
  const styleDimensions = readEntries(answer.styleDimensions, readStyleDimension)
  if (!avatars.length || !soulTemplates.length || !styleDimensions.length) {
    throw new CloudOrbelApiError('Cloud Orbel catalog missing avatars/templates/styles', 0)
  }
  const capabilities = asPlainObject(answer.capabilities) ?? {}
  const cloudButler = asPlainObject(capabilities.cloudButler)
  const limits = asPlainObject(answer.limits)
  return {
    avatars,
    soulTemplates,
    styleDimensions,
    skills: readEntries(answer.skills, readSkill),
    soulHint: readLocalizedText(answer.soulHint) ?? DEFAULT_SOUL_HINT,
    capabilities: {
      ...(Object.fromEntries(
        CAPABILITIES.map((name) => [name, readCapability(capabilities[name])]),
      ) as Record<(typeof CAPABILITIES)[number], CatalogCapability>),
      cloudButler: {
        ...readCapability(cloudButler),
        modelSelection: asBoolean(cloudButler?.modelSelection),
      },
    },
    limits: {
      maxActiveUserOrbels: Math.max(1, wholeCount(limits?.maxActiveUserOrbels) ?? 20),
      cloudButlerDailyTurnLimit: wholeCount(limits?.cloudButlerDailyTurnLimit) ?? 0,
    },
  }
}

/** Entries that lack what they need are left out. */
function readEntries<Entry>(
  list: unknown,
  read: (entry: JsonObject, id: string) => Entry | null,
): Entry[] {
  return asList(list).flatMap((value) => {
    const entry = asPlainObject(value)
    const id = nonEmptyTrimmed(entry?.id)
    return (entry && id && read(entry, id)) || []
  })
}

function readAvatar(entry: JsonObject, id: string): CatalogAvatar | null {
  const label = readLocalizedText(entry.label)
  return (
    label && {
      id,
      color: asText(entry.color) || '#5F5E5A',
      glyph: asText(entry.glyph) || id.charAt(0).toUpperCase(),
      label,
      imageUrl: entry.imageUrl === null ? null : nonEmptyTrimmed(entry.imageUrl),
      cardUrl: entry.cardUrl === null ? null : nonEmptyTrimmed(entry.cardUrl),
    }
  )
}

function readSoulTemplate(entry: JsonObject, id: string): SoulTemplate | null {
  const label = readLocalizedText(entry.label)
  const body = readLocalizedText(entry.body)
  return label && body && { id, label, body }
}

function readStyleDimension(entry: JsonObject, id: string): StyleDimension | null {
  const left = readLocalizedText(entry.left)
  const right = readLocalizedText(entry.right)
  return left && right && { id, left, right }
}

function readSkill(entry: JsonObject, id: string): CatalogSkill | null {
  const label = readLocalizedText(entry.label)
  const note = readLocalizedText(entry.note) ?? undefined
  return label && { id, label, selectable: Boolean(entry.selectable), note }
}

function readCapability(value: unknown): CatalogCapability {
  const capability = asPlainObject(value)
  return {
    supported: Boolean(capability?.supported),
    note: readLocalizedText(capability?.note) ?? undefined,
  }
}

/** A text known in one language alone serves for both. */
function readLocalizedText(value: unknown): LocalizedText | null {
  const text = asPlainObject(value)
  const en = asText(text?.en) || asText(text?.zh)
  const zh = asText(text?.zh) || asText(text?.en)
  return en && zh ? { en, zh } : null
}

export function pickCloudOrbelLabel(
  label: LocalizedText | null | undefined,
  locale: string,
  fallback = '',
): string {
  if (!label) return fallback
  return ((locale === 'zh' && label.zh) || label.en || label.zh || fallback).trim()
}

export function selectableCloudCatalogSkillIds(catalog: CloudOrbelCatalog): string[] {
  return catalog.skills.filter((skill) => skill.selectable).map((skill) => skill.id)
}

export function defaultCloudCatalogStyleTraits(catalog: CloudOrbelCatalog): StyleTrait[] {
  return catalog.styleDimensions.map(({ id }) => ({ dimensionId: id, value: 50 }))
}
