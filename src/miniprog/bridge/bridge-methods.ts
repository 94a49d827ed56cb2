import type { JsonObject } from '@/foundation/values/json-values'
import { fetchMapTile } from '../offline/map-tiles'

/** What a page can do to the screen around it. */
export interface PageSurroundings {
  toast: (text: string) => void
  /** Undefined when the page has gone meanwhile. */
  confirm: (text: string) => Promise<boolean | undefined>
  navigate: (page: string, query: JsonObject) => void
  setTitle: (title: string) => void
  log: (text: string) => void
  openSettings: () => void
}

type BridgeMethod = (params: JsonObject, around: PageSurroundings) => unknown

const LONGEST_TEXT = 600

/** A page's own words, but never so many that they hide who speaks or what the buttons are. */
function text(value: unknown): string {
  const words = value === undefined || value === null ? '' : String(value)
  return words.length > LONGEST_TEXT ? `${words.slice(0, LONGEST_TEXT)}…` : words
}

const METHODS = new Map<string, BridgeMethod>([
  ['ui.toast', (params, { toast }) => toast(text(params.text))],
  ['ui.confirm', (params, { confirm }) => confirm(text(params.text))],
  [
    'ui.navigate',
    ({ page, query }, { navigate }) =>
      navigate(text(page), typeof query === 'object' && query ? (query as JsonObject) : {}),
  ],
  ['ui.setTitle', (params, { setTitle }) => setTitle(text(params.text))],
  ['log', (params, { log }) => log(text(params.text))],
  ['map.tile', ({ z, x, y }) => fetchMapTile(Number(z), Number(x), Number(y))],
  ['secrets.open', (_, { openSettings }) => openSettings()],
])

/** What the app does itself for a page; everything else is for the service. */
export const appMethod = (name: string): BridgeMethod | undefined => METHODS.get(name)
