import { type CSSProperties, useEffect } from 'react'
import { useI18n } from '@/foundation/i18n/I18nProvider'
import { SideRailBackContext } from '@/foundation/layout/side-rail-back'
import { useStrayTapGuard } from '@/foundation/layout/taps/use-stray-tap-guard'
import { Toast } from '@/foundation/widgets/Toast'
import { MobileVault } from '@/notes/MobileVault'
import { resolveMaxSyncFileBytes } from '@/vault/cycle/rules/content-rules'
import { ShellNavigationBar } from './bars/ShellNavigationBar'
import { ShellTopBar } from './bars/ShellTopBar'
import { ShellDialogs } from './dialogs/ShellDialogs'
import { OfflineBanner } from './gates/OfflineBanner'
import { CreditGrantPrompter } from './grants/CreditGrantPrompter'
import { ChatPane } from './panes/ChatPane'
import { loadLateScreens, MiniprogPane } from './panes/late-screens'
import { ModulePane } from './panes/ModulePane'
import { MobileSettings } from './settings/MobileSettings'
import type { Shell } from './use-shell'

/** From top to bottom: the bar, the modules with one of them in sight, and the ways between them. */
export default function SignedInShell({ shell }: { shell: Shell }) {
  const { t } = useI18n()
  const { account, navigation, keyboard } = shell
  const { at, go, switchModule } = navigation
  const { auth } = account
  const ignoreStrayTap = useStrayTapGuard()
  useEffect(loadLateScreens, [])

  const states = [
    shell.hidesBottomBar && 'hide-bottom-nav',
    keyboard.open && 'is-keyboard-open',
    shell.hasSideRail && 'has-side-rail',
    shell.closeMiniprog && 'has-open-program',
  ]
  const style: Record<string, string> = {}
  if (keyboard.open) style['--m-safe-bottom'] = '0px'
  if (keyboard.inset > 0) {
    style['--m-keyboard-inset'] = `${keyboard.inset}px`
    style['--m-keyboard-covered'] = `${keyboard.covered}px`
  }

  return (
    <div
      className={['m-shell', ...states].filter(Boolean).join(' ')}
      data-module={at.module}
      style={style as CSSProperties}
      onClickCapture={ignoreStrayTap}
    >
      {shell.asksToExit && <Toast>{t('mobile.back_again_to_exit')}</Toast>}
      <ShellDialogs shell={shell} />

      <ShellTopBar shell={shell} />
      <OfflineBanner />
      <SideRailBackContext value={shell.sideRailBack}>
        <main className="m-panes">
          <ModulePane active={at.module === 'chat'}>
            <ChatPane shell={shell} />
          </ModulePane>
          <ModulePane active={at.module === 'vault'}>
            <MobileVault
              onOpenSyncSettings={() => go({ module: 'settings', settingsScreen: 'vault' })}
              onRequestLogin={() => switchModule('settings')}
              initialFileTarget={at.vaultTarget}
              maxSyncFileBytes={resolveMaxSyncFileBytes(auth.storage)}
              signedIn={auth.user !== null}
            />
          </ModulePane>
          {at.module === 'miniprog' && (
            <ModulePane active>
              <MiniprogPane shell={shell} />
            </ModulePane>
          )}
          <ModulePane active={at.module === 'settings'}>
            <MobileSettings
              active={at.module === 'settings'}
              screen={at.settingsScreen}
              onScreenChange={(settingsScreen) => go({ settingsScreen })}
              user={auth.user}
              avatar={auth.avatar ?? null}
              cloudStorage={auth.storage ?? null}
              grantCount={auth.creditGrants?.count ?? 0}
            />
          </ModulePane>
        </main>
      </SideRailBackContext>
      <CreditGrantPrompter
        offers={auth.creditGrants?.items ?? []}
        hasRoomForBanner={!shell.hidesBottomBar}
      />
      <ShellNavigationBar shell={shell} />
    </div>
  )
}
