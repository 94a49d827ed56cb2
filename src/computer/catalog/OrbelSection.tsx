import { type ReactNode, type Ref, useState } from 'react'
import { useI18n } from '@/foundation/i18n/I18nProvider'
import { AvatarMarkById } from '@/orbels/faces/avatar/OrbelAvatarMark'
import { RESTING_PRESENCE } from '@/orbels/faces/figure/figure-mood'
import { OrbelsHeading } from '@/talk/chat-list/OrbelsHeading'
import { type OrbelsLayout, useOrbelsLayout } from '@/talk/chat-list/use-orbels-layout'
import type { HarnessCatalog, HarnessGroupChat, HarnessOrbel } from '../link/harness-records'
import type { ComputerChat } from '../screen/computer-chat'
import { ClonesMenu } from './ClonesMenu'
import { clonesOf } from './catalog-lists'
import { GroupChatIcon } from './GroupChatIcon'
import '@/talk/chat-list/orbel-catalog.css'

interface OrbelSectionProps {
  chat: ComputerChat
  catalog: HarnessCatalog
  groups: HarnessGroupChat[]
  orbels: HarnessOrbel[]
  list: Ref<HTMLDivElement>
  isCollapsed: boolean
  onToggle: () => void
}

/** The groups and orbels of a computer. */
export function OrbelSection(props: OrbelSectionProps) {
  const { chat, catalog, groups, orbels, list, isCollapsed, onToggle } = props
  const { t } = useI18n()
  const [layout, setLayout] = useOrbelsLayout('orbel.mobile.computer.orbelsLayout')
  const [choice, setChoice] = useState<{ orbel: HarnessOrbel; anchor: DOMRect } | null>(null)
  const count = groups.length + orbels.length

  return (
    <>
      <OrbelsHeading
        count={count}
        isCollapsed={isCollapsed}
        onToggle={onToggle}
        layout={layout}
        onLayoutChange={count > 0 && !isCollapsed ? setLayout : undefined}
      />
      <div
        ref={list}
        className={`m-orbel-catalog m-computer-orbels is-${layout}`}
        inert={isCollapsed}
      >
        {count === 0 && <p className="m-computer-note">{t('orbels.empty')}</p>}
        {groups.map((group) => (
          <Entry
            key={group.id}
            layout={layout}
            face={<GroupChatIcon client={chat.core.harness} group={group} />}
            name={group.title}
            hint={
              layout === 'grid'
                ? t('orbels.group.role_badge')
                : t(group.hasActivity ? 'orbels.group.in_progress' : 'orbels.group.default_title')
            }
            onOpen={() => void chat.open(group.hubSessionId, group.title)}
          />
        ))}
        {orbels.map((orbel) => {
          const clones = clonesOf(catalog, orbel.id)
          const activity = orbel.activity && t(`orbels.${orbel.activity}`)
          const state = clones.length
            ? t('orbels.clone.pick_hint', { count: clones.length })
            : t('orbels.home_chat')
          return (
            <Entry
              key={orbel.id}
              layout={layout}
              face={
                <AvatarMarkById
                  avatarId={orbel.avatarId}
                  size={40}
                  presence={orbel.activity && RESTING_PRESENCE}
                />
              }
              name={orbel.name}
              hint={layout === 'grid' ? activity : (activity ?? state)}
              badge={clones.length > 0 ? String(clones.length) : undefined}
              badgeTitle={t('orbels.clone.sidebar_active')}
              onOpen={(anchor) => {
                if (clones.length > 0) setChoice({ orbel, anchor })
                else void chat.open(orbel.homeSessionId, orbel.name)
              }}
            />
          )
        })}
      </div>
      {choice && (
        <ClonesMenu
          orbel={choice.orbel}
          clones={clonesOf(catalog, choice.orbel.id)}
          anchor={choice.anchor}
          onClose={() => setChoice(null)}
          onOpen={(sessionId, title) => {
            setChoice(null)
            void chat.open(sessionId, title)
          }}
        />
      )}
    </>
  )
}

interface EntryProps {
  layout: OrbelsLayout
  face: ReactNode
  name: string
  hint?: string
  badge?: string
  badgeTitle?: string
  onOpen: (anchor: DOMRect) => void
}

const Entry = ({ layout, face, name, hint, badge, badgeTitle, onOpen }: EntryProps) => (
  <button
    type="button"
    className={`m-orbel-entry ${layout === 'grid' ? 'm-orbel-tile' : ''}`}
    onClick={({ currentTarget }) => onOpen(currentTarget.getBoundingClientRect())}
  >
    {face}
    <span className="m-orbel-name">{name}</span>
    {badge && (
      <span className="m-orbel-badge" title={badgeTitle}>
        {badge}
      </span>
    )}
    {hint && <span className="m-orbel-hint">{hint}</span>}
  </button>
)
