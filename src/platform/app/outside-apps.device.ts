import { Browser } from '@capacitor/browser'
import { FileViewer } from '@capacitor/file-viewer'
import { type OutsideApps, requireWebUrl } from './outside-apps'

export function createDeviceOutsideApps(uriOf: (path: string) => Promise<string>): OutsideApps {
  return {
    async openInAppBrowser(url) {
      const page = requireWebUrl(url)
      await Browser.open({ url: page }).catch(() => window.open(page, '_blank', 'noopener'))
    },

    async openFile(path) {
      // The viewer wants a path, in which nothing is percent-encoded.
      const { pathname } = new URL(await uriOf(path))
      await FileViewer.openDocumentFromLocalPath({ path: decodeURIComponent(pathname) })
    },
  }
}
