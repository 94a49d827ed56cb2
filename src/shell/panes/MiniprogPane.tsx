import { useClient } from '@/client/ClientProvider'
import { useWhileShown } from '@/foundation/async/use-while-shown'
import { useBackHandler } from '@/foundation/layout/back-handlers'
import { networkStatus } from '@/foundation/network/network-status'
import { MiniprogPage } from '@/miniprog/MiniprogPage'
import type { Shell } from '../use-shell'

/** Unmounted on leaving the module, so that no mini program runs unseen. */
export function MiniprogPane({ shell }: { shell: Shell }) {
  const client = useClient()
  const { navigation, shortcuts, hasSideRail } = shell
  const { at, go, openConversation, switchModule } = navigation
  useBackHandler(shell.closeMiniprog)
  /** Leads on from the program, or the list, in which it was asked for, and from no other. */
  const leadFrom = useWhileShown((program: string | null, lead: () => void) => {
    if (program === at.openMiniprog) lead()
  })

  return (
    <MiniprogPage
      host="web"
      networkStatus={networkStatus}
      compact
      showHeader={false}
      hideBack={hasSideRail}
      signedIn={client.canUseCloudChat()}
      onRequestLogin={() => switchModule('settings')}
      onCreate={async (text) => {
        const { id } = await client.createSession({ cloudChat: true })
        leadFrom(at.openMiniprog, () => {
          openConversation(id)
          navigation.seedComposer(id, text)
        })
      }}
      openPkg={at.openMiniprog}
      onOpenPkgChange={(openMiniprog) => go({ openMiniprog })}
      onOpenTaskChat={async (serverSessionId, title) => {
        const { id } = await client.openCloudTaskSession(serverSessionId, title)
        leadFrom(at.openMiniprog, () => openConversation(id, { returnTo: 'miniprog' }))
      }}
      shortcuts={shortcuts.api}
    />
  )
}
