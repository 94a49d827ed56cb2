import type { JsonObject } from '@/foundation/values/json-values'
import { findPlaces } from './known-places'

interface SiteAnswer {
  status: number
  body: unknown
}

type Site = (url: URL, headers: JsonObject) => SiteAnswer

/** Units of each currency for one euro: examples, in the size of the real ones. */
const RATES = {
  EUR: 1,
  USD: 1.09,
  CNY: 7.83,
  JPY: 163,
  GBP: 0.85,
  CHF: 0.95,
  HKD: 8.5,
  SGD: 1.46,
  KRW: 1490,
  AUD: 1.65,
  CAD: 1.49,
  INR: 91,
  THB: 39,
  SEK: 11.4,
}

/** Small sites that the sample programs ask, so that all of them works without the internet. */
export const LOCAL_SITES: Record<string, Site> = {
  'rates.orbel.test': () => ({
    status: 200,
    body: { base: 'EUR', date: new Date().toISOString().slice(0, 10), rates: RATES },
  }),
  'places.orbel.test'(url, headers) {
    const key = Object.entries(headers).find(([name]) => name.toLowerCase() === 'x-places-key')?.[1]
    if (!key) return { status: 401, body: { error: 'The key is missing' } }
    return { status: 200, body: { places: findPlaces(url.searchParams.get('q') ?? '') } }
  },
}
