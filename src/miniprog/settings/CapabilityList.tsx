import type { MiniprogCapabilityItem } from '../service/records'
import type { MiniprogTranslate } from '../texts/use-miniprog-t'
import './capability-list.css'

interface MiniprogCapabilityListProps {
  items: MiniprogCapabilityItem[]
  t: MiniprogTranslate
}

/** What a program asks for, why, and whether it can have it here. */
export function MiniprogCapabilityList({ items, t }: MiniprogCapabilityListProps) {
  return (
    <ul className="m-capabilities">
      {items.map((item) => (
        <li key={[item.name, item.path, item.secret].join(' ')}>
          <span className="m-capability-name">{describeCapability(item, t)}</span>
          {item.status && (
            <span className={`m-tag m-capability-status is-${item.status}`}>
              {t(`miniprog.cap.status.${item.status}`)}
            </span>
          )}
          <span className="m-capability-reason">{item.reason || t('miniprog.cap.no_reason')}</span>
          {item.note && (
            <span className="m-capability-reason">{t(`miniprog.cap.note.${item.note}`)}</span>
          )}
        </li>
      ))}
    </ul>
  )
}

function describeCapability(item: MiniprogCapabilityItem, t: MiniprogTranslate): string {
  const { name, path, access, secret, label, login, domains } = item
  const accessText = t(access === 'write' ? 'miniprog.grant.write' : 'miniprog.grant.read')
  return [
    t(`miniprog.cap.name.${name}`),
    path && `${path}/ (${accessText})`,
    secret && [label, secret].filter(Boolean).join(' '),
    login,
    domains?.join(', '),
  ]
    .filter(Boolean)
    .join(' · ')
}
