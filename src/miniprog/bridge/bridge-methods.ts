import { cutText } from '@/foundation/values/cut-text'
import { asPlainObject, type JsonObject } from '@/foundation/values/json-values'
import { withoutReversing } from '@/foundation/values/reversing-letters'
import { strangersLine, strangersName } from '@/foundation/values/strangers-name'

/** What a page can do to the screen around it. */
export interface PageSurroundings {
  toast: (text: string) => void
  /** Undefined when the page has gone meanwhile. */
  confirm: (text: string) => Promise<boolean | undefined>
  navigate: (page: string, query: JsonObject) => void
  setTitle: (title: string) => void
  log: (text: string) => void
  openSettings: () => void
  mapTile: (z: number, x: number, y: number) => Promise<string>
}

type BridgeMethod = (params: JsonObject, around: PageSurroundings) => unknown

const LONGEST_QUESTION = 600
/** There for a moment only, and over all else. */
const LONGEST_TOAST = 100

const text = (value: unknown) => (value === undefined || value === null ? '' : String(value))

const toastOf = (params: JsonObject) => strangersLine(text(params.text), LONGEST_TOAST)
const questionOf = (params: JsonObject) =>
  cutText(withoutReversing(text(params.text)), LONGEST_QUESTION)
/** Written out here, so that what no page could be given fails the call, not the next page. */
const queryOf = ({ query = null }: JsonObject): JsonObject =>
  asPlainObject(JSON.parse(JSON.stringify(query))) ?? {}

/** What the app does itself for a page; everything else is for the service. */
export const appMethods = new Map<string, BridgeMethod>([
  ['ui.toast', (params, { toast }) => toast(toastOf(params))],
  ['ui.confirm', (params, { confirm }) => confirm(questionOf(params))],
  ['ui.navigate', (params, { navigate }) => navigate(text(params.page), queryOf(params))],
  ['ui.setTitle', (params, { setTitle }) => setTitle(strangersName(text(params.text)))],
  ['log', (params, { log }) => log(text(params.text))],
  ['map.tile', ({ z, x, y }, { mapTile }) => mapTile(Number(z), Number(x), Number(y))],
  ['secrets.open', (_, { openSettings }) => openSettings()],
])
