/*
 * Chooses between three views: the running program, the list of programs, or a request to sign in.
 * Which program is open comes either from the caller or from the page's own state, and the list
 * and the runner change it through the same `open` function. The host, the network monitor and the
 * shortcuts are handed on unchanged to whichever of the two is shown.
 */
import { useState } from 'react'
import { networkStatus as appNetworkStatus } from '@/foundation/network/network-status'
import type { NetworkReachabilityMonitor } from '@/foundation/network/reachability'
import { IconGrid } from '@/foundation/widgets/icons'
import { Placeholder } from '@/foundation/widgets/Placeholder'
import type { MiniprogShortcutsApi } from './links/shortcut-list'
import { MiniprogList } from './list/MiniprogList'
import { MiniprogRunner } from './runner/MiniprogRunner'
import type { MiniprogHostKind } from './service/records'
import { useMiniprogT } from './texts/use-miniprog-t'

interface MiniprogPageProps {
  /** Whether the account has mini programs at all. */
  signedIn: boolean
  onRequestLogin: () => void
  /** Starts a chat in which a new mini program is built. */
  onCreate: (prompt: string) => void | Promise<void>
  host?: MiniprogHostKind
  networkStatus?: NetworkReachabilityMonitor
  compact?: boolean
  /**
   * Concerns the list and the request to sign in; an open program is shown without this header.
   */
  showHeader?: boolean
  hideBack?: boolean
  /** The open program; without `onOpenPkgChange` the page keeps it itself. */
  openPkg?: string | null
  /**
   * Gets null when the user goes back from a program to the list.
   */
  onOpenPkgChange?: (pkg: string | null) => void
  onOpenTaskChat?: (serverSessionId: string, title: string) => Promise<void>
  shortcuts?: MiniprogShortcutsApi
}

/** The mini programs of the account: their list, or the one that is open. */
export function MiniprogPage({
  signedIn,
  onRequestLogin,
  onCreate,
  host = 'desktop',
  networkStatus = appNetworkStatus,
  compact = false,
  showHeader = true,
  hideBack = false,
  openPkg = null,
  onOpenPkgChange,
  onOpenTaskChat,
  shortcuts,
}: MiniprogPageProps) {
  const t = useMiniprogT()
  const [ownPkg, setOwnPkg] = useState<string | null>(null)
  // The handler decides who owns the choice, not `openPkg`: an `openPkg` given without a handler
  // is ignored.
  const pkg = onOpenPkgChange ? openPkg : ownPkg
  const open = onOpenPkgChange ?? setOwnPkg

  // While signed out, a chosen program stays chosen but the request to sign in is shown instead.
  // The key on the runner makes React build a new one for another package, so no state passes from
  // one program to the next.
  if (signedIn && pkg) {
    return (
      <MiniprogRunner
        key={pkg}
        pkg={pkg}
        onBack={() => open(null)}
        {...{ host, compact, hideBack, onOpenTaskChat, networkStatus, shortcuts }}
      />
    )
  }
  return (
    <div className="m-miniprogs">
      {showHeader && (
        <header className="m-miniprogs-header">
          <h1>{t('miniprog.title')}</h1>
          <p>{t('miniprog.description')}</p>
        </header>
      )}
      {signedIn ? (
        <MiniprogList onOpen={open} {...{ onCreate, host, networkStatus, shortcuts }} />
      ) : (
        <Placeholder
          icon={<IconGrid size={26} />}
          action={
            <button type="button" className="m-button is-primary" onClick={onRequestLogin}>
              {t('miniprog.login')}
            </button>
          }
        >
          {t('miniprog.login_required')}
        </Placeholder>
      )}
    </div>
  )
}
