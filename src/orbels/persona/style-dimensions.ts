import type { CatalogStyleDimension } from '@/api/orbels/cloud-orbel-catalog'

/** Between which poles an orbel's style lies. */
export const STYLE_DIMENSIONS: CatalogStyleDimension[] = [
  {
    id: 'verbosity',
    left: { en: 'Terse', zh: '惜字如金' },
    right: { en: 'Talkative', zh: '话唠' },
  },
  { id: 'energy', left: { en: 'Calm', zh: '沉稳' }, right: { en: 'Lively', zh: '活泼' } },
  { id: 'directness', left: { en: 'Diplomatic', zh: '委婉' }, right: { en: 'Direct', zh: '直接' } },
  { id: 'humor', left: { en: 'Serious', zh: '严肃' }, right: { en: 'Humorous', zh: '幽默' } },
  { id: 'warmth', left: { en: 'Sharp', zh: '犀利' }, right: { en: 'Gentle', zh: '温柔' } },
  { id: 'formality', left: { en: 'Casual', zh: '随意' }, right: { en: 'Formal', zh: '正式' } },
]
