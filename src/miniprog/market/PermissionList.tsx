/*
 * Lists what a market program asks for, each entry with its reason or a stock text in place of
 * one, and shows a single sentence when it asks for nothing.
 */
import type { MarketPermission } from '../service/records'
import type { MiniprogTranslate } from '../texts/use-miniprog-t'
import '../settings/capability-list.css'

/** What a program of the market will ask for. */
export function MiniprogPermissionList({
  items,
  t,
}: {
  /**
   * Kind and name together are the React key, so no pair may occur twice. For the kind
   * 'capability' the name picks the label; for others the kind does, and the name follows
   * untranslated.
   */
  items: MarketPermission[]
  t: MiniprogTranslate
}) {
  if (items.length === 0) return <p>{t('miniprog.market.no_perms')}</p>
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
