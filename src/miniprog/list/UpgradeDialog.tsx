/*
 * Shows what replacing an installed program would change and lets the user cancel, replace it or
 * install a copy. It sends nothing itself: the owner passes a report in and acts on the callbacks.
 * The report steers the whole view: `blocked` takes away the effects, the risks and the replace
 * button, and a different publisher makes consent a condition for replacing. That consent belongs
 * to one report object, so a fresh report has to be agreed to again.
 */
import { useState } from 'react'
import { ModalDialog } from '@/foundation/dialogs/ModalDialog'
import type { MiniprogUpgradeReport, ShownPublisher } from '../service/records'
import { type MiniprogTranslate, useMiniprogT } from '../texts/use-miniprog-t'
import './upgrade.css'

interface MiniprogUpgradeDialogProps {
  /**
   * Compared by reference, so the owner must hand over the same object on each render; an equal
   * copy would undo the user's tick.
   */
  report: MiniprogUpgradeReport
  /** The request of the owner is under way. */
  busy: boolean
  /**
   * Scrolled into sight when the line appears. The ref function is a single module-level value, so
   * React calls it on mounting and unmounting, not on each render, and the sheet does not jump
   * while the user scrolls.
   */
  error?: string | null
  /** What a copy would be called. */
  copyName?: string
  onCancel: () => void
  /**
   * Receives true when the publishers differ, which the button allows after the box is ticked, and
   * false when they are the same.
   */
  onConfirm: (acceptRisk: boolean) => void
  /**
   * The copy button needs both this and a non-empty `copyName`. It stays available when the
   * replacement is blocked.
   */
  onCopy?: () => void
}

/** The sheet may be longer than the screen. */
const bringIntoSight = (line: HTMLElement | null) => line?.scrollIntoView({ block: 'nearest' })

/** What replacing an installed program would do, before it is done. */
export function MiniprogUpgradeDialog({
  report,
  busy,
  error,
  copyName,
  onCancel,
  onConfirm,
  onCopy,
}: MiniprogUpgradeDialogProps) {
  const t = useMiniprogT()
  /** What the user has read and agreed to: another report is another question. */
  const [accepted, setAccepted] = useState<MiniprogUpgradeReport | null>(null)
  // Derived on each render instead of being stored, so a new report unticks the box at once, with
  // no effect to reset it.
  const acceptsRisk = accepted === report
  // Any `blocked` value hides the replace button; 'DOWNGRADE' differs from the others just in the
  // title.
  const { installed, incoming, blocked, samePublisher, relation } = report
  // A missing or empty version is shown as a question mark.
  const from = installed.version || '?'
  const to = incoming.version || '?'
  // A reinstall changes the wording, not the rules: consent and blocking work as for an update.
  const isReinstall = relation === 'reinstall'

  return (
    <ModalDialog
      kind="sheet"
      title={upgradeTitle(report, from, to, t)}
      busy={busy}
      onClose={onCancel}
      className="m-upgrade"
      actions={
        <>
          <button type="button" className="m-button" disabled={busy} onClick={onCancel}>
            {t('miniprog.cancel')}
          </button>
          {onCopy && copyName && (
            <button type="button" className="m-button" disabled={busy} onClick={onCopy}>
              {t('miniprog.upgrade.copy', { pkg: copyName })}
            </button>
          )}
          {!blocked && (
            <button
              type="button"
              className={`m-button ${samePublisher ? 'is-primary' : 'is-danger'}`}
              disabled={busy || (!samePublisher && !acceptsRisk)}
              onClick={() => onConfirm(!samePublisher)}
            >
              {busy && t('miniprog.upgrade.working')}
              {!busy &&
                t(isReinstall ? 'miniprog.upgrade.confirm_reinstall' : 'miniprog.upgrade.confirm')}
            </button>
          )}
        </>
      }
    >
      <dl className="m-upgrade-versions">
        <div>
          <dt>{t('miniprog.upgrade.installed', { version: from })}</dt>
          <dd>{publisherLabel(installed.publisher, t)}</dd>
        </div>
        <div className={samePublisher ? '' : 'is-warning'}>
          <dt>{t('miniprog.upgrade.incoming', { version: to })}</dt>
          <dd>{publisherLabel(incoming.publisher, t)}</dd>
        </div>
      </dl>
      {!blocked && <UpgradeEffects report={report} t={t} />}
      {!blocked && !samePublisher && (
        <div className="m-upgrade-risk">
          <RiskPoints report={report} t={t} />
          <label>
            <input
              type="checkbox"
              checked={acceptsRisk}
              disabled={busy}
              onChange={(event) => setAccepted(event.target.checked ? report : null)}
            />
            {t('miniprog.upgrade.risk_accept')}
          </label>
        </div>
      )}
      {error && (
        <p ref={bringIntoSight} className="m-upgrade-error" role="alert">
          {error}
        </p>
      )}
    </ModalDialog>
  )
}

/**
 * A block outranks the relation, so a blocked reinstall gets the title of its block. 'DOWNGRADE'
 * is tested first because the check after it takes in any other block.
 */
function upgradeTitle(
  { blocked, relation, name, installed, incoming }: MiniprogUpgradeReport,
  from: string,
  to: string,
  t: MiniprogTranslate,
): string {
  const dataVersions = { dataFrom: installed.dataVersion, dataTo: incoming.dataVersion }
  // The same facts go to each title, so a translation can name the program versions, the data
  // versions or both.
  const facts = { name, from, to, ...dataVersions }
  if (blocked === 'DOWNGRADE') return t('miniprog.upgrade.blocked_downgrade', facts)
  if (blocked) return t('miniprog.upgrade.blocked_data', facts)
  return t(
    relation === 'reinstall' ? 'miniprog.upgrade.title_reinstall' : 'miniprog.upgrade.title',
    facts,
  )
}

function publisherLabel({ kind, ns = '' }: ShownPublisher, t: MiniprogTranslate): string {
  // A kind outside these three takes the `user` text with `ns` filled in, so a new kind does not
  // lead to a missing text key. For example, 'official' gives `publisher_official`.
  const isKnown = kind === 'official' || kind === 'you' || kind === 'unknown'
  return t(`miniprog.upgrade.publisher_${isKnown ? kind : 'user'}`, { ns })
}

/**
 * Tells what stays and what is new. An added capability is named by a translated text, other kinds
 * by a translated kind followed by the raw name.
 */
function UpgradeEffects({ report, t }: { report: MiniprogUpgradeReport; t: MiniprogTranslate }) {
  const { installed, incoming, added } = report
  // The migration sentence needs a higher incoming data version: from 1 to 2 it appears, from 1 to
  // 1 it does not.
  const versions = { from: installed.dataVersion, to: incoming.dataVersion }
  return (
    <>
      <p>
        {t('miniprog.upgrade.keeps_data')}
        {versions.to > versions.from && ` ${t('miniprog.upgrade.migrates', versions)}`}
      </p>
      {installed.modified && <p className="m-upgrade-warning">{t('miniprog.upgrade.modified')}</p>}
      {added.length > 0 && (
        <>
          <p>{t('miniprog.upgrade.added')}</p>
          <ul className="m-upgrade-added">
            {added.map(({ kind, name, reason }) => (
              <li key={`${kind} ${name}`}>
                {kind === 'capability'
                  ? t(`miniprog.cap.name.${name}`)
                  : `${t(`miniprog.upgrade.kind_${kind}`)} · ${name}`}
                {reason && <small>{reason}</small>}
              </li>
            ))}
          </ul>
        </>
      )}
    </>
  )
}

/**
 * Lists what the user accepts when the publisher differs, which is the one case where the dialog
 * renders it.
 */
function RiskPoints({ report, t }: { report: MiniprogUpgradeReport; t: MiniprogTranslate }) {
  const { reach, resets } = report
  const { dataFiles, secrets, domains } = reach
  // Conditions that fail leave false or undefined in the array, and the `typeof` filter removes
  // them. With 2 data files, one secret, no domains and no `resets`, three points remain: data,
  // secrets and backup. The first and the last do not depend on the report's contents, so the list
  // is never empty.
  const points = [
    t('miniprog.upgrade.risk_data', { count: dataFiles }),
    secrets.length > 0 && t('miniprog.upgrade.risk_secrets', { names: secrets.join(', ') }),
    domains.length > 0 && t('miniprog.upgrade.risk_domains', { domains: domains.join(', ') }),
    resets &&
      t('miniprog.upgrade.risk_resets', {
        grants: resets.grants,
        bindings: resets.secretBindings,
        sessions: resets.sessions,
      }),
    t('miniprog.upgrade.risk_backup'),
  ].filter((point) => typeof point === 'string')
  return (
    <>
      <h3>{t('miniprog.upgrade.risk_title')}</h3>
      <ul>
        {points.map((point) => (
          <li key={point}>{point}</li>
        ))}
      </ul>
    </>
  )
}
