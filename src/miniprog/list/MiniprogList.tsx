/*
 * Shows the installed programs and, on a desktop host, a second view with the market.
 * `useInstalledApps` holds the list and keeps retrying while it is stale, and `usePackageImport`
 * holds the state of an import. The component also writes into that import state through `change`,
 * so creation errors and shortcut notices appear in the same banners. A finished import calls the
 * list's `load`, which brings the new program into view.
 */
import { useCallback, useEffect, useRef, useState } from 'react'
import { usePolling } from '@/foundation/async/use-polling'
import { failureText } from '@/foundation/network/failure-text'
import type { NetworkReachabilityMonitor } from '@/foundation/network/reachability'
import { useTimeFormat } from '@/foundation/time/use-time-format'
import { Banner } from '@/foundation/widgets/Banner'
import { IconButton } from '@/foundation/widgets/IconButton'
import {
  IconChatBubble,
  IconFilePlus,
  IconGrid,
  IconPlus,
  IconRefresh,
} from '@/foundation/widgets/icons'
import { MenuButton } from '@/foundation/widgets/MenuButton'
import { Placeholder } from '@/foundation/widgets/Placeholder'
import { SegmentedControl } from '@/foundation/widgets/SegmentedControl'
import { MINIPROG_SHOW_EVENT } from '../bridge/show-event'
import type { MiniprogShortcutsApi } from '../links/shortcut-list'
import { MiniprogMarketGrid } from '../market/MarketGrid'
import { useMiniprogServices } from '../miniprog-services'
import { cacheThenNetwork, isTransientNetworkError, RETRY_MS } from '../offline/cached-fetch'
import { miniprogCacheKeys } from '../offline/offline-cache'
import { isMiniprogLoginRequired } from '../service/client-error'
import type { MiniprogAppRecord, MiniprogHostKind } from '../service/records'
import { useMiniprogT } from '../texts/use-miniprog-t'
import { ProgramCard } from './ProgramCard'
import { MiniprogUpgradeDialog } from './UpgradeDialog'
import { usePackageImport } from './use-package-import'
import './list.css'

/**
 * These serve as React keys for the placeholder cards, so their number sets how many are drawn.
 */
const MINIPROG_SKELETON_CARDS = ['a', 'b', 'c', 'd']

interface MiniprogListProps {
  onOpen: (pkg: string) => void
  onCreate: (prompt: string) => void | Promise<void>
  /**
   * 'desktop' adds the switch to the market; with another host the view stays on 'mine', as
   * nothing else changes it.
   */
  host: MiniprogHostKind
  networkStatus: NetworkReachabilityMonitor
  /**
   * Without it the cards show neither a shortcut badge nor a menu.
   */
  shortcuts?: MiniprogShortcutsApi
}

/** The installed programs, and the ways to new ones. */
export function MiniprogList({
  onOpen,
  onCreate,
  host,
  networkStatus,
  shortcuts,
}: MiniprogListProps) {
  const t = useMiniprogT()
  const { dateTime } = useTimeFormat()
  const { apps, cachedAt, loading, load, failure } = useInstalledApps(networkStatus)
  // `load` is handed over as the callback for a successful import, so the list is fetched again
  // after one.
  const incoming = usePackageImport(t, load)
  const { upgrade, importMiniprogPackage, change } = incoming
  const [isCreating, setIsCreating] = useState(false)
  const [view, setView] = useState<'mine' | 'market'>('mine')
  const hasMarket = host === 'desktop'
  const isStored = cachedAt !== null
  // After a failure the count stays blank, because the error banner already says what happened.
  const waiting = failure ? '' : t('miniprog.loading')
  // An empty array is truthy, so a loaded list without programs gives a count of 0, while null
  // gives the waiting text.
  const count = apps ? t('miniprog.count', { count: apps.length }) : waiting
  // An import or creation error takes the place of a list failure until it is cleared; then the
  // list failure shows again if it still holds.
  const error = incoming.error ?? (failure ? textOf(failure) : null)

  function textOf(reason: unknown): string {
    return isTransientNetworkError(reason) ? t('miniprog.offline_list') : failureText(t, reason)
  }

  async function create(): Promise<void> {
    setIsCreating(true)
    // `retry` goes together with `error`, or the banner's button could repeat an earlier import
    // after a failed creation.
    change({ error: null, retry: null })
    try {
      // Awaiting also works when `onCreate` returns nothing; a promise keeps the create buttons
      // disabled until it settles.
      await onCreate(t('miniprog.create_prompt'))
    } catch (reason) {
      // `retry` was set to null above, so the banner's button falls back to `reload` here.
      change({ error: t('miniprog.create_failed', { error: failureText(t, reason) }) })
    } finally {
      setIsCreating(false)
    }
  }
  // Clears the import error first, since it would otherwise go on covering the result of the new
  // load.
  const reload = () => {
    change({ error: null, retry: null })
    load()
  }

  // The age of a stored list appears in the head when there is no market and as a banner when
  // there is, because the head then holds the switch. The upgrade dialog stands outside both
  // views, so changing the view does not close it. Skeleton cards need both a missing list and no
  // error, so a failed first load leaves just the banner.
  return (
    <div className="m-programs">
      <div className="m-programs-head">
        {hasMarket ? (
          <SegmentedControl
            label={t('miniprog.title')}
            options={[
              {
                value: 'mine',
                label: [t('miniprog.view.mine'), count].filter(Boolean).join(' · '),
              },
              { value: 'market', label: t('miniprog.view.market') },
            ]}
            value={view}
            onChange={setView}
          />
        ) : (
          <p className="m-programs-count" role="status">
            {isStored ? t('miniprog.offline_cached', { time: dateTime(cachedAt) }) : count}
          </p>
        )}
        {view === 'mine' && (
          <>
            <IconButton
              label={t('miniprog.reload')}
              className={loading && apps ? 'is-turning' : ''}
              onClick={reload}
            >
              <IconRefresh size={20} />
            </IconButton>
            <MenuButton
              label={t('miniprog.add')}
              disabled={incoming.busy || isCreating}
              items={[
                {
                  label: t('miniprog.create'),
                  icon: <IconChatBubble size={18} />,
                  onSelect: () => void create(),
                },
                {
                  label: t('miniprog.import'),
                  icon: <IconFilePlus size={18} />,
                  onSelect: () => void importMiniprogPackage(),
                },
              ]}
            >
              <IconPlus size={22} />
            </MenuButton>
          </>
        )}
      </div>

      {view === 'market' && <MiniprogMarketGrid host={host} onOpen={onOpen} />}
      {view === 'mine' && (
        <>
          {incoming.busy && <Banner>{t('miniprog.importing')}</Banner>}
          {incoming.notice && <Banner tone="success">{incoming.notice}</Banner>}
          {isStored && hasMarket && (
            <Banner>{t('miniprog.offline_cached', { time: dateTime(cachedAt) })}</Banner>
          )}
          {error && (
            <Banner
              tone="danger"
              action={
                <button
                  type="button"
                  className="m-button is-small"
                  onClick={incoming.retry ?? reload}
                >
                  {t('miniprog.retry')}
                </button>
              }
            >
              {error}
            </Banner>
          )}
          {!apps && !error && <SkeletonCards />}
          {apps?.length === 0 && (
            <Placeholder
              icon={<IconGrid size={26} />}
              action={
                <button
                  type="button"
                  className="m-button is-primary"
                  disabled={isCreating}
                  onClick={() => void create()}
                >
                  {t('miniprog.create')}
                </button>
              }
            >
              {t('miniprog.empty')}
            </Placeholder>
          )}
          {apps && apps.length > 0 && (
            <ul className="m-program-grid">
              {apps.map((app) => (
                <ProgramCard
                  key={app.pkg}
                  app={app}
                  onOpen={() => onOpen(app.pkg)}
                  shortcuts={shortcuts}
                  onNotice={(notice) => change({ notice })}
                  t={t}
                />
              ))}
            </ul>
          )}
        </>
      )}

      {upgrade && (
        <MiniprogUpgradeDialog
          report={upgrade.report}
          copyName={upgrade.suggestion}
          busy={incoming.busy}
          error={incoming.error}
          onCancel={() => change({ upgrade: null })}
          onConfirm={(acceptRisk) =>
            void importMiniprogPackage({ upgrade: upgrade.report.token, acceptRisk, retry: true })
          }
          onCopy={() => void importMiniprogPackage({ as: upgrade.suggestion, retry: true })}
        />
      )}
    </div>
  )
}

const SkeletonCards = () => (
  <ul className="m-program-grid" aria-busy="true">
    {MINIPROG_SKELETON_CARDS.map((id) => (
      <li key={id} className="m-program is-skeleton" />
    ))}
  </ul>
)

/**
 * `apps` is null until a first list arrives and keeps its last value through later failures.
 * `failure` and `cachedAt` are independent: a failed load leaves `cachedAt` as it was.
 */
interface InstalledApps {
  apps: MiniprogAppRecord[] | null
  /** When the copy was saved that stands in for the service. */
  cachedAt: number | null
  /**
   * True from the start and during loads that were asked for; background polls do not raise it.
   */
  loading: boolean
  failure: unknown
}

/** The stored list at once, the service's after it; anew whenever the user or the network returns. */
function useInstalledApps(networkStatus: NetworkReachabilityMonitor) {
  const { client, cache } = useMiniprogServices()
  const [state, setState] = useState<InstalledApps>({
    apps: null,
    cachedAt: null,
    loading: true,
    failure: null,
  })
  /** Of several that cross, only the newest counts. */
  const newest = useRef<object | null>(null)

  // Kept stable by `useCallback`, because the effect below depends on it and would otherwise
  // subscribe and load again after each state change.
  const load = useCallback(
    async (isAsked = true) => {
      // The empty object serves purely as an identity. If load A starts and then load B, `newest`
      // holds B's object, and whatever A still reports is dropped, its error included.
      const request = {}
      newest.current = request
      const change = (changes: Partial<InstalledApps>) => {
        if (newest.current === request) setState((before) => ({ ...before, ...changes }))
      }
      // A poll passes false, so the reload icon does not start turning at each retry.
      if (isAsked) change({ loading: true })
      try {
        // The list reaches the state through the callback, which can run before the promise
        // settles; the awaited result is used just to learn where the data came from.
        const result = await cacheThenNetwork(
          cache,
          miniprogCacheKeys.list,
          client.list,
          ({ value }) => change({ apps: value }),
        )
        // A result from the cache also clears `failure`, but it sets `cachedAt`, which keeps the
        // polling below going.
        change({ failure: null, cachedAt: result.source === 'cache' ? result.cachedAt : null })
      } catch (failure) {
        // `apps` is left alone, so a list already on screen stays there beneath the error.
        change({ failure })
      } finally {
        // Passes through the same check as the rest, so an overtaken load cannot end the loading
        // state of the newer one.
        change({ loading: false })
      }
    },
    [client, cache],
  )

  useEffect(() => {
    void load()
    const reload = () => void load()
    document.addEventListener(MINIPROG_SHOW_EVENT, reload)
    let wasOffline = false
    const unsubscribe = networkStatus.subscribe(({ reachability }) => {
      // Reloads on the step from offline to online. The reports offline, online, online cause one
      // reload, at the second report; a first report of online causes none.
      if (wasOffline && reachability === 'online') reload()
      wasOffline = reachability === 'offline'
    })
    return () => {
      // Null equals no request object, so answers that arrive after the cleanup no longer touch
      // the state.
      newest.current = null
      document.removeEventListener(MINIPROG_SHOW_EVENT, reload)
      unsubscribe()
    }
  }, [load, networkStatus])

  // The list counts as behind after a failure, and also when a load succeeded with the stored copy
  // alone.
  const isBehind = state.failure !== null || state.cachedAt !== null
  // Each look would ask them once more to sign in.
  const mustSignIn = isMiniprogLoginRequired(state.failure)
  // A null interval is passed once the list is fresh or a sign-in is needed; a later load that
  // changes either condition brings the interval back.
  usePolling(() => load(false), isBehind && !mustSignIn ? RETRY_MS : null)

  // The returned `load` replaces the inner one and takes no argument, so a load started from
  // outside counts as asked for and shows as loading.
  return { ...state, load: () => void load() }
}
