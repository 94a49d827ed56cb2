/*
 * Shows one market program in a sheet and carries out its installation or update. The actions that
 * call the service go through `run`, which holds the busy flag and turns failures into text.
 * `install` may end in the upgrade dialog or in a copy under another name, while `update` first
 * fetches a report and `replace` then sends that report's token. A successful install or
 * replacement ends in `onOpen` with the id of the program to open.
 */
import { useState } from 'react'
import { ask } from '@/foundation/ask'
import { useLoad } from '@/foundation/async/use-load'
import { ModalDialog } from '@/foundation/dialogs/ModalDialog'
import { useI18n } from '@/foundation/i18n/I18nProvider'
import { SHARED_ELEMENTS } from '@/foundation/markdown/elements'
import { PiecewiseMarkdown } from '@/foundation/markdown/PiecewiseMarkdown'
import { failureText } from '@/foundation/network/failure-text'
import { Banner } from '@/foundation/widgets/Banner'
import { IconButton } from '@/foundation/widgets/IconButton'
import { IconClose } from '@/foundation/widgets/icons'
import { SegmentedControl } from '@/foundation/widgets/SegmentedControl'
import { MiniprogUpgradeDialog } from '../list/UpgradeDialog'
import { useMiniprogServices } from '../miniprog-services'
import { takenNameOf, type UpgradeRequest, upgradeReportOf } from '../service/client-error'
import type { MarketItemDetail, MarketPermission, MiniprogHostKind } from '../service/records'
import { type MiniprogTranslate, useMiniprogT } from '../texts/use-miniprog-t'
import { MiniprogMarketTrial } from './MarketTrial'
import '../settings/capability-list.css'

type MarketTab = 'intro' | 'trial' | 'perms'

interface MiniprogMarketDialogProps {
  pkg: string
  host: MiniprogHostKind
  onClose: () => void
  onOpen: (pkg: string) => void
}

/** One program of the market: what it is, a try, what it asks for, and the way to install it. */
export function MiniprogMarketDialog({ pkg, host, onClose, onOpen }: MiniprogMarketDialogProps) {
  const { client } = useMiniprogServices()
  const t = useMiniprogT()
  const isChinese = useI18n().locale.resolved === 'zh'
  const { data: detail, error: loadError } = useLoad(pkg, () => client.marketDetail(pkg))
  const [tab, setTab] = useState<MarketTab>('intro')
  const [busy, setBusy] = useState(false)
  const [error, setError] = useState<string | null>(null)
  const [isConfirming, setIsConfirming] = useState(false)
  // Kept here and not in the confirm dialog, so the choice outlives that dialog and also applies
  // when the install is repeated under another name.
  const [seed, setSeed] = useState(false)
  // Opens the upgrade dialog when set, either by an install that met a taken name or by `update`.
  const [upgrade, setUpgrade] = useState<UpgradeRequest | null>(null)
  // The first installed copy decides the buttons; it is undefined while the details load and when
  // nothing is installed.
  const [copy] = detail?.installed ?? []
  // The error of an action comes before the loading error, and `run` clears just the former.
  const failure = error ?? loadError

  // Failures end here as shown text and are not thrown on, which is why callers can drop the
  // promise with `void`.
  async function run(act: () => Promise<void>): Promise<void> {
    setBusy(true)
    setError(null)
    try {
      await act()
    } catch (reason) {
      // If the dialog was open when the action began, a new report in the failure replaces the old
      // one and the suggested name is kept. Otherwise the request is cleared and the error shows
      // in the sheet.
      const report = upgrade && upgradeReportOf(reason)
      setUpgrade(report ? { ...upgrade, report } : null)
      setError(failureText(t, reason))
    } finally {
      setBusy(false)
      // The confirm dialog closes on failure as well, which leaves the error banner or the upgrade
      // dialog in front.
      setIsConfirming(false)
    }
  }

  // Without `as` the program is installed under its own name. The confirm dialog calls it that
  // way, the copy button with the suggested name.
  async function install(as?: string): Promise<void> {
    try {
      // The spread leaves `as` out of the request altogether when there is none.
      const installed = await client.marketInstall(pkg, { seed, ...(as && { as }) })
      setUpgrade(null)
      // Uses the id from the answer, since a copy does not carry the market's `pkg`.
      onOpen(installed.pkg)
    } catch (reason) {
      const taken = takenNameOf(reason)
      if (!taken) throw reason
      const { suggestion } = taken
      // Returning instead of throwing lets `run` finish normally; its catch branch would clear the
      // request that was just set.
      if (taken.upgrade) {
        setUpgrade(taken.upgrade)
        return
      }
      // `as` set means a name has already been chosen, so a second clash is thrown. That limits
      // the call below to one repetition.
      if (!suggestion || as) throw reason
      if (await ask(t('miniprog.import_rename', { pkg: taken.pkg || pkg, suggestion }))) {
        await install(suggestion)
      }
    }
  }
  // The request holds a report and no suggestion, so the dialog offers no copy button on this
  // path.
  const update = () => run(async () => setUpgrade({ report: await client.marketUpgradeInfo(pkg) }))
  const replace = (token: string, acceptRisk: boolean) =>
    run(async () => {
      // The token comes from the report the user was looking at, which ties the replacement to
      // what was agreed to.
      await client.marketUpgrade(pkg, { token, acceptRisk })
      setUpgrade(null)
      // The installed copy may go by another id than the market's, so that one is opened when
      // known.
      onOpen(copy?.pkg ?? pkg)
    })

  // A copy brings the open button. One from the market adds the update button if an update exists;
  // a copy from elsewhere, or none at all, brings the install button, which waits for the details.
  // So an up-to-date market copy leaves open as the single action.
  return (
    <ModalDialog
      kind="sheet"
      title={
        <span className="m-market-title">
          <span className="m-market-icon">{detail?.icon ?? '🧩'}</span>
          <span>
            {detail?.name ?? pkg}
            <small>
              {t('miniprog.market.official')}
              {detail && ` · v${detail.version} · ${isChinese ? detail.tagline : detail.taglineEn}`}
            </small>
          </span>
        </span>
      }
      titleEnd={
        <IconButton label={t('miniprog.market.close')} disabled={busy} onClick={onClose}>
          <IconClose />
        </IconButton>
      }
      busy={busy}
      onClose={onClose}
      className="m-market"
      actions={
        <>
          {copy && (
            <button
              type="button"
              className="m-button"
              disabled={busy}
              onClick={() => onOpen(copy.pkg)}
            >
              {t('miniprog.market.open')}
            </button>
          )}
          {copy?.fromMarket && copy.update && (
            <button
              type="button"
              className="m-button is-primary"
              disabled={busy}
              onClick={() => void update()}
            >
              {t('miniprog.market.update', { version: detail?.version ?? '' })}
            </button>
          )}
          {!copy?.fromMarket && (
            <button
              type="button"
              className="m-button is-primary"
              disabled={busy || !detail}
              onClick={() => setIsConfirming(true)}
            >
              {t('miniprog.market.install')}
            </button>
          )}
        </>
      }
    >
      {failure && <Banner tone="danger">{failure}</Banner>}
      <SegmentedControl
        label={detail?.name ?? pkg}
        options={(['intro', 'trial', 'perms'] as const).map((value) => ({
          value,
          label: t(`miniprog.market.tab.${value}`),
        }))}
        value={tab}
        onChange={setTab}
      />
      {detail && <MarketTabPanel tab={tab} detail={detail} host={host} t={t} />}

      {isConfirming && detail && (
        <InstallDialog
          detail={detail}
          seed={seed}
          onSeedChange={setSeed}
          busy={busy}
          onCancel={() => setIsConfirming(false)}
          onInstall={() => void run(install)}
          t={t}
        />
      )}
      {upgrade && (
        <MiniprogUpgradeDialog
          report={upgrade.report}
          copyName={upgrade.suggestion}
          busy={busy}
          error={error}
          onCancel={() => {
            setUpgrade(null)
            // The error is shared with the sheet's banner and would stay visible there after the
            // dialog closes.
            setError(null)
          }}
          onConfirm={(acceptRisk) => void replace(upgrade.report.token, acceptRisk)}
          onCopy={() => void run(() => install(upgrade.suggestion))}
        />
      )}
    </ModalDialog>
  )
}

interface MarketTabPanelProps {
  tab: MarketTab
  detail: MarketItemDetail
  host: MiniprogHostKind
  t: MiniprogTranslate
}

/**
 * Renders one panel at a time, so leaving the trial tab unmounts the trial. The introduction is
 * what remains after the other two tabs have returned.
 */
function MarketTabPanel({ tab, detail, host, t }: MarketTabPanelProps) {
  const { pkg, name, version, readme, changelog, permissions, installed } = detail
  if (tab === 'trial') return <MiniprogMarketTrial {...{ pkg, version, name, host, t }} />
  if (tab === 'perms') {
    return (
      <div>
        <p>{t('miniprog.market.perms_intro')}</p>
        <MiniprogPermissionList items={permissions} t={t} />
      </div>
    )
  }
  // One modified copy among those installed is enough for the notice, even if it is not the copy
  // the buttons refer to.
  return (
    <div>
      {installed.some(({ modified }) => modified) && (
        <Banner>{t('miniprog.market.modified')}</Banner>
      )}
      <MiniprogMarkdown content={readme} />
      <MiniprogMarkdown content={changelog} />
    </div>
  )
}

interface InstallDialogProps {
  detail: MarketItemDetail
  seed: boolean
  onSeedChange: (seed: boolean) => void
  busy: boolean
  onCancel: () => void
  onInstall: () => void
  t: MiniprogTranslate
}

/**
 * Holds no state of its own: the tick and the busy flag come from the sheet, and both buttons
 * report back to it.
 */
function InstallDialog(props: InstallDialogProps) {
  const { detail, seed, onSeedChange, busy, onCancel, onInstall, t } = props
  // These figures fill the label of the checkbox, so the user sees how much sample content would
  // come along.
  const { files, rows } = detail.seed
  return (
    <ModalDialog
      title={t('miniprog.market.confirm', { name: detail.name })}
      busy={busy}
      onClose={onCancel}
      className="m-market-install"
      actions={
        <>
          <button type="button" className="m-button" disabled={busy} onClick={onCancel}>
            {t('miniprog.cancel')}
          </button>
          <button type="button" className="m-button is-primary" disabled={busy} onClick={onInstall}>
            {t(busy ? 'miniprog.market.installing' : 'miniprog.market.install')}
          </button>
        </>
      }
    >
      <MiniprogPermissionList items={detail.permissions} t={t} />
      <label>
        <input
          type="checkbox"
          checked={seed}
          disabled={busy}
          onChange={(event) => onSeedChange(event.target.checked)}
        />
        {t('miniprog.market.with_seed', { files, rows })}
      </label>
    </ModalDialog>
  )
}

/**
 * Defined outside the component so that each render passes the same object.
 */
const RULES = { components: SHARED_ELEMENTS }

/** What a publisher tells of a program: no HTML but line breaks, and links that leave the app alone. */
const MiniprogMarkdown = ({ content }: { content: string }) => (
  <PiecewiseMarkdown text={content} rules={RULES} className="m-market-text" />
)

/** What a program of the market will ask for. */
function MiniprogPermissionList({ items, t }: { items: MarketPermission[]; t: MiniprogTranslate }) {
  if (items.length === 0) return <p>{t('miniprog.market.no_perms')}</p>
  // The key joins kind and name, as two kinds may share a name. A capability is looked up by its
  // name, other kinds by the kind with the raw name after it, and an empty reason gets a standard
  // text.
  return (
    <ul className="m-capabilities">
      {items.map(({ kind, name, reason }) => (
        <li key={`${kind} ${name}`}>
          <span className="m-capability-name">
            {kind === 'capability'
              ? t(`miniprog.cap.name.${name}`)
              : `${t(`miniprog.cap.name.${kind}`)} · ${name}`}
          </span>
          <span className="m-capability-reason">{reason || t('miniprog.cap.no_reason')}</span>
        </li>
      ))}
    </ul>
  )
}
