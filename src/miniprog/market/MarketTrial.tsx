/*
 * Runs a market program in a sandboxed frame on data held in memory. The page's calls arrive as
 * window messages; TrialFrame checks their sender and token, gives them to `run`, and posts the
 * outcome back under the same id. `run` answers the load and save of trial data from the store,
 * passes what `appMethods` knows to the surroundings, and refuses the rest. Navigating and
 * resetting both make a new token, which is also the frame's React key, so either one mounts a new
 * frame. The store sits at module level and therefore outlives every frame.
 */
import { useEffect, useRef, useState } from 'react'
import { ask } from '@/foundation/ask'
import { useLatest } from '@/foundation/async/use-latest'
import { useLoad } from '@/foundation/async/use-load'
import { useI18n } from '@/foundation/i18n/I18nProvider'
import { currentResolvedTheme } from '@/foundation/theme/theme'
import { asPlainObject, type JsonObject } from '@/foundation/values/json-values'
import { Banner } from '@/foundation/widgets/Banner'
import { IconButton } from '@/foundation/widgets/IconButton'
import { IconRefresh } from '@/foundation/widgets/icons'
import { Placeholder } from '@/foundation/widgets/Placeholder'
import { Toast } from '@/foundation/widgets/Toast'
import { readPageMessage } from '../bridge/bridge-messages'
import { appMethods, type PageSurroundings } from '../bridge/bridge-methods'
import { buildMiniprogSrcdoc, miniprogLocale, newBridgeToken } from '../bridge/page-document'
import { useMiniprogServices } from '../miniprog-services'
import { useUserTimeZone } from '../runner/use-user-time-zone'
import { MiniprogClientError, toBridgeError } from '../service/client-error'
import type { MiniprogHostKind, MiniprogPageDocument } from '../service/records'
import type { MiniprogTranslate } from '../texts/use-miniprog-t'

const TOAST_MS = 2_500

interface MiniprogMarketTrialProps {
  pkg: string
  version: string
  name: string
  host: MiniprogHostKind
  t: MiniprogTranslate
}

/** A program on sample data: it runs without being installed, and reaches nothing of the account. */
export function MiniprogMarketTrial({ pkg, version, name, host, t }: MiniprogMarketTrialProps) {
  const { client, mapTiles } = useMiniprogServices()
  const [visit, setVisit] = useState({
    token: newBridgeToken(),
    page: undefined as string | undefined,
    query: {} as JsonObject,
  })
  const [toast, setToast] = useState<string | null>(null)
  // The same page with another query keeps this key; only the new token tells the two visits
  // apart.
  const key = `${pkg} ${visit.page ?? ''}`
  const { data: document, error } = useLoad(key, () => client.marketTrial(pkg, visit.page))

  // A different text clears the running timer and gets its full 2.5 seconds. The same text again
  // changes no state, so the first timer goes on: shown at 0 and repeated at 2,000 ms, it still
  // goes at 2,500.
  useEffect(() => {
    if (toast === null) return
    const timer = setTimeout(() => setToast(null), TOAST_MS)
    return () => clearTimeout(timer)
  }, [toast])

  const reset = async () => {
    if (!(await ask(t('miniprog.market.reset_confirm')))) return
    // The data goes before the new frame comes, so that the `trial.load` of the restarted page
    // gets null. Page and query stay as they were.
    MiniprogTrialStore.clear(pkg, version)
    setVisit((before) => ({ ...before, token: newBridgeToken() }))
  }

  // Thrown inside the async `run`, this becomes a rejection, which the frame turns into an error
  // reply with the code TRIAL_ONLY. The page hears of the refusal and goes on running.
  const refuse = () => {
    throw new MiniprogClientError(t('miniprog.market.trial_only'), { code: 'TRIAL_ONLY' })
  }
  const surroundings: PageSurroundings = {
    toast: setToast,
    confirm: ask,
    // The query is written into the document when a frame mounts, so it reaches the page only by
    // way of a new token.
    navigate: (page, query) => setVisit({ token: newBridgeToken(), page, query }),
    setTitle: () => {},
    log: () => {},
    openSettings: refuse,
    mapTile: (...tile) => mapTiles.fetch(...tile),
  }

  async function run(method: string, params: JsonObject): Promise<unknown> {
    if (method === 'trial.load') return MiniprogTrialStore.load(pkg, version)
    if (method === 'trial.save') {
      // Each save replaces the whole set of files and merges nothing. Where `asPlainObject` yields
      // nothing, an empty set is kept.
      MiniprogTrialStore.save(pkg, version, asPlainObject(params.files) ?? {})
      return
    }
    return (appMethods.get(method) ?? refuse)(params, surroundings)
  }

  return (
    <div className="m-market-trial">
      <div className="m-market-trial-bar">
        <small>{t('miniprog.market.trial_hint')}</small>
        <IconButton label={t('miniprog.market.reset')} onClick={() => void reset()}>
          <IconRefresh size={18} />
        </IconButton>
      </div>
      {error && <Banner tone="danger">{error}</Banner>}
      {!document && !error && <Placeholder>{t('miniprog.loading')}</Placeholder>}
      {document && (
        <TrialFrame
          key={visit.token}
          {...{ pkg, version, name, host, document }}
          token={visit.token}
          query={visit.query}
          run={run}
        />
      )}
      {toast && <Toast>{toast}</Toast>}
    </div>
  )
}

interface TrialFrameProps extends Omit<MiniprogMarketTrialProps, 't'> {
  token: string
  query: JsonObject
  document: MiniprogPageDocument
  run: (method: string, params: JsonObject) => Promise<unknown>
}

function TrialFrame({ pkg, version, name, host, token, query, document, run }: TrialFrameProps) {
  const { locale } = useI18n()
  const { tzOffsetMinutes } = useUserTimeZone()
  const frame = useRef<HTMLIFrameElement>(null)
  // `run` is a new function on each render. Read through this ref, the latest one is called
  // without binding the listener again.
  const latestRun = useLatest(run)
  // Another theme or language must not begin the page anew.
  const [source] = useState(() =>
    buildMiniprogSrcdoc(document, token, {
      host,
      pkg,
      version,
      page: document.page,
      query,
      tzOffsetMinutes,
      theme: currentResolvedTheme(),
      locale: miniprogLocale(locale.resolved),
    }),
  )

  useEffect(() => {
    const receive = async ({ source: sender, data }: MessageEvent) => {
      // The window is taken before the call is awaited, so the answer goes to the window that
      // asked. Messages from other senders are dropped before their data is read, and the token
      // must fit as well.
      const page = frame.current?.contentWindow
      const message = page && sender === page ? readPageMessage(data, token) : undefined
      if (message?.type !== 'call') return
      const { id, method, params } = message
      // The sandboxed page has an opaque origin, which no target origin can name, hence the '*'.
      const reply = (outcome: object) =>
        page?.postMessage({ __orbel: token, type: 'result', id, ...outcome }, '*')
      try {
        // A method that returns nothing, such as `trial.save`, is answered with null.
        reply({ value: (await latestRun.current(method, params)) ?? null })
      } catch (error) {
        reply({ error: toBridgeError(error) })
      }
    }
    window.addEventListener('message', receive)
    return () => window.removeEventListener('message', receive)
  }, [token, latestRun])

  // Without `allow-same-origin` the page cannot reach the app's DOM or storage; messages are its
  // way to the app.
  return <iframe ref={frame} title={name} sandbox="allow-scripts" srcDoc={source} />
}

const LONGEST_DATA = 5 * 1024 * 1024

type TrialFiles = Record<string, unknown>

const kept = new Map<string, TrialFiles>()
const miniprogTrialKey = (pkg: string, version: string) => `${pkg}@${version}`

/** What a tried program has written, for as long as the app runs. */
const MiniprogTrialStore = {
  load(pkg: string, version: string): { files: TrialFiles } | null {
    // An empty set that was saved is still an object, so it comes back as `{ files: {} }`. Null
    // means that nothing was saved, or that it was cleared.
    const files = kept.get(miniprogTrialKey(pkg, version))
    return files ? { files } : null
  },

  /** False when it is too much; what was kept before stays. */
  save(pkg: string, version: string, files: TrialFiles): boolean {
    // Counts UTF-16 units of the JSON text, not bytes: 5,242,880 of them are still kept, one more
    // is not.
    if (JSON.stringify(files).length > LONGEST_DATA) return false
    kept.set(miniprogTrialKey(pkg, version), files)
    return true
  },

  clear(pkg: string, version: string): void {
    kept.delete(miniprogTrialKey(pkg, version))
  },
}
