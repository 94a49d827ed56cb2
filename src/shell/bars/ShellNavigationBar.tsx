import type { Shell } from '../use-shell'
import { BottomNav } from './BottomNav'
import { SideRail } from './SideRail'

/** The ways between the modules, where this phone has room for them. */
export function ShellNavigationBar({ shell }: { shell: Shell }) {
  const { account, navigation, shortcuts } = shell
  const { at, go, openMiniprogTarget, switchModule } = navigation
  const shared = {
    activeModule: at.module,
    onSelectModule: switchModule,
    miniprogShortcuts: shortcuts.shortcuts,
    onOpenMiniprogShortcut: (pkg: string) => openMiniprogTarget({ kind: 'open', pkg }),
  }
  if (!shell.hasSideRail) return <BottomNav {...shared} />

  const hasPanel = shell.leaveChat && at.chatSource === 'local'
  return (
    <SideRail
      {...shared}
      onBack={shell.railBack}
      panel={
        hasPanel
          ? {
              open: at.showChatPanel,
              onToggle: () => go({ showSessions: false, showChatPanel: !at.showChatPanel }),
            }
          : undefined
      }
      user={account.auth.user}
      avatar={account.auth.avatar ?? null}
      grantCount={account.auth.creditGrants?.count ?? 0}
    />
  )
}
