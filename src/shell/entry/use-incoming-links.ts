import { useEffect } from 'react'
import { isMiniprogListLink, parseMiniprogDeepLink } from '@/api/miniprog/app-links'
import { useClient } from '@/client/ClientProvider'
import { useLatest } from '@/foundation/async/use-latest'
import { getHost, type MiniprogShortcutTarget } from '@/platform/host'

/** Opens what a link or a home-screen shortcut asks for, at the start and while the app runs. */
export function useIncomingLinks(
  openMiniprogTarget: (target: MiniprogShortcutTarget) => void,
): void {
  const client = useClient()
  const openTarget = useLatest(openMiniprogTarget)

  useEffect(() => {
    const { app, shortcuts } = getHost()
    let mounted = true

    const handleIncomingUrl = (url: string) => {
      const pkg = parseMiniprogDeepLink(url)
      if (isMiniprogListLink(url)) openTarget.current({ kind: 'tab' })
      else if (pkg) openTarget.current({ kind: 'open', pkg })
      else client.handleShareForkDeepLinkUrl(url)
    }

    const openWhatStartedTheApp = async () => {
      const url = await app.takeLaunchUrl().catch(() => null)
      if (url && mounted) handleIncomingUrl(url)
      const target = await shortcuts.takePendingTarget().catch(() => null)
      if (target && mounted) openTarget.current(target)
    }

    void openWhatStartedTheApp()
    const stopUrls = app.onUrlOpen(handleIncomingUrl)
    const stopShortcuts = shortcuts.onLaunch((target) => openTarget.current(target))
    return () => {
      mounted = false
      stopUrls()
      stopShortcuts()
    }
  }, [client, openTarget])
}
