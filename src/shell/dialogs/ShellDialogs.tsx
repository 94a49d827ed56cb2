import { useClient } from '@/client/ClientProvider'
import { OrbelDetailsDialog } from '@/orbels/details/OrbelDetailsDialog'
import { AvatarEditorDialog } from '@/orbels/faces/avatar-editor/AvatarEditorDialog'
import { SessionExpiredDialog } from '../gates/SessionExpiredDialog'
import { VersionPolicyNotice } from '../gates/VersionPolicyDialogs'
import type { Shell } from '../use-shell'
import { PermissionRequestPopup } from './PermissionRequestPopup'
import { ShareForkDialog } from './ShareForkDialog'
import { VaultClaimDialog } from './VaultClaimDialog'

/** Whatever may have to be said or asked over any of the modules. */
export function ShellDialogs({ shell }: { shell: Shell }) {
  const { account, navigation, shareFork } = shell
  const { at, go, openConversation, switchModule } = navigation
  const canUseCloud = useClient().canUseCloudChat()

  return (
    <>
      {account.expired && <SessionExpiredDialog onStay={() => account.setExpired(false)} />}
      <VersionPolicyNotice />
      <VaultClaimDialog />
      {/* Whoever needs another account for it changes the account in the settings. */}
      {(canUseCloud || at.module !== 'settings') && (
        <ShareForkDialog
          share={shareFork}
          canUseCloud={canUseCloud}
          onLogin={() => switchModule('settings')}
        />
      )}
      {at.orbelDetailsId && (
        <OrbelDetailsDialog
          orbelId={at.orbelDetailsId}
          onClose={() => go({ orbelDetailsId: null })}
          onOpenSession={async (sessionId) => {
            go({ orbelDetailsId: null })
            openConversation(sessionId)
          }}
        />
      )}
      <AvatarEditorDialog />
      {at.module === 'chat' && <PermissionRequestPopup />}
    </>
  )
}
