/*
 * Shows the roster as a grid or a list, with the butler before the other orbels, and fills gaps
 * with a note or an invitation. The layout is kept by useOrbelsLayout under its own key, while
 * collapsing is steered from outside: the parent passes the state, the toggle and the ref to the
 * catalog element. Taps go on to orbelChats and orbelCreator of the home; nothing is opened or
 * made here.
 */
import type { ReactNode, Ref } from 'react'
import type { CloudOrbelRecord } from '@/api/orbels/cloud-orbel-records'
import { useI18n } from '@/foundation/i18n/I18nProvider'
import { IconButton } from '@/foundation/widgets/IconButton'
import { IconCloud, IconPlus, IconWarning } from '@/foundation/widgets/icons'
import { OrbelAvatar } from '@/orbels/faces/avatar/OrbelAvatar'
import { OrbelsHeading } from '@/talk/chat-list/OrbelsHeading'
import { type OrbelsLayout, useOrbelsLayout } from '@/talk/chat-list/use-orbels-layout'
import type { ChatHome } from './use-chat-home'
import '@/talk/chat-list/orbel-catalog.css'

interface OrbelCatalogProps {
  home: ChatHome
  /** Whose home chat is open beside the list. */
  selectedId: string | null
  /**
   * Goes to the element that holds the entries, not to the heading, which stays usable while the
   * entries are collapsed.
   */
  list: Ref<HTMLDivElement>
  isCollapsed: boolean
  onToggle: () => void
}

/** The account's orbels, the butler first. */
export function OrbelCatalog({ home, selectedId, list, isCollapsed, onToggle }: OrbelCatalogProps) {
  const { t } = useI18n()
  const [layout, setLayout] = useOrbelsLayout('orbel.mobile.own.orbelsLayout')
  const { roster, orbelChats, orbelCreator, hasUnreadHome } = home
  const { orbels, butler, error } = roster
  // The butler is held apart from the orbels and counted with them: three orbels and a butler make
  // 4. At 0 the heading gets no handler for the layout, as there is nothing to arrange.
  const count = orbels.length + (butler ? 1 : 0)

  // Used for the butler and the other orbels alike, so that they open, wait and get marked in the
  // same way; only the butler passes a badge. A null selectedId or openingId matches no orbel.
  const entry = (orbel: CloudOrbelRecord, badge?: string) => (
    <OrbelEntry
      key={orbel.id}
      orbel={orbel}
      badge={badge}
      layout={layout}
      isUnread={hasUnreadHome(orbel)}
      isOpening={orbelChats.openingId === orbel.id}
      isSelected={selectedId === orbel.id}
      onOpen={() => void orbelChats.openOrbelHome(orbel)}
    />
  )
  // Without a butler there is either the error or the invitation to enable one, never both, since
  // after a failure it is not known whether a butler exists. With a butler the error is not shown.
  // The invitation to make an orbel needs a butler and an empty list, so a new account sees one
  // invitation at a time. Collapsed entries stay mounted but inert, so that the keys and screen
  // readers skip them.
  return (
    <>
      <OrbelsHeading
        count={count}
        isCollapsed={isCollapsed}
        onToggle={onToggle}
        layout={layout}
        onLayoutChange={count > 0 ? setLayout : undefined}
      >
        <IconButton label={t('orbels.cloud.new')} onClick={orbelCreator.open}>
          <IconPlus size={20} />
        </IconButton>
      </OrbelsHeading>
      <div ref={list} className={`m-orbel-catalog is-${layout}`} inert={isCollapsed}>
        {butler && entry(butler.orbel, t('orbels.butler.badge_short'))}
        {!butler && error && (
          <p role="status" className="m-orbel-note">
            <IconWarning size={20} />
            {error}
          </p>
        )}
        {!butler && !error && (
          <OrbelInvitation
            icon={<IconCloud size={20} />}
            title={t('orbels.butler.enable')}
            hint={t('orbels.butler.enable_hint')}
            onClick={() => void orbelChats.enableCloudButler()}
          />
        )}
        {orbels.map((orbel) => entry(orbel))}
        {butler && orbels.length === 0 && (
          <OrbelInvitation
            icon={<IconPlus size={20} />}
            title={t('orbels.cloud.empty')}
            hint={t('orbels.cloud.empty_hint')}
            onClick={orbelCreator.open}
          />
        )}
      </div>
    </>
  )
}

interface OrbelEntryProps {
  orbel: CloudOrbelRecord
  badge?: string
  layout: OrbelsLayout
  isUnread: boolean
  isOpening: boolean
  isSelected: boolean
  onOpen: () => void
}

function OrbelEntry({
  orbel,
  badge,
  layout,
  isUnread,
  isOpening,
  isSelected,
  onOpen,
}: OrbelEntryProps) {
  const { t } = useI18n()
  // While the orbel opens, aria-busy only announces it; the button still takes taps and passes
  // them to onOpen. False becomes undefined for aria-current, which leaves the attribute out. In
  // the grid the hint is dropped, and the entry gets the class of a tile.
  return (
    <button
      type="button"
      className={`m-orbel-entry ${layout === 'grid' ? 'm-orbel-tile' : ''}`}
      aria-busy={isOpening}
      aria-current={isSelected || undefined}
      onClick={onOpen}
    >
      <OrbelAvatar orbel={orbel} size={40} />
      <span className="m-orbel-name">{orbel.name}</span>
      {badge && <span className="m-orbel-badge">{badge}</span>}
      {isUnread && <span role="img" className="m-unread-dot" aria-label={t('chat.unread')} />}
      {layout === 'list' && <span className="m-orbel-hint">{t('orbels.cloud.open_home')}</span>}
    </button>
  )
}

interface OrbelInvitationProps {
  icon: ReactNode
  title: string
  hint: string
  onClick: () => void
}

/**
 * Has the class of an entry but not that of a tile, in either layout, because its hint is always
 * shown.
 */
const OrbelInvitation = ({ icon, title, hint, onClick }: OrbelInvitationProps) => (
  <button type="button" className="m-orbel-entry" onClick={onClick}>
    <span className="m-session-kind">{icon}</span>
    <span className="m-orbel-name">{title}</span>
    <span className="m-orbel-hint">{hint}</span>
  </button>
)
