import { Browser } from '@capacitor/browser'
import { FileViewer } from '@capacitor/file-viewer'
import { type OutsideApps, requireWebUrl } from './outside-apps'

export function createDeviceOutsideApps(uriOf: (path: string) => Promise<string>): OutsideApps {
  return {
    openInAppBrowser: async (url) => Browser.open({ url: requireWebUrl(url) }),

    async openFile(path) {
      // The viewer wants a path, in which nothing is percent-encoded.
      const { pathname } = new URL(await uriOf(path))
      await FileViewer.openDocumentFromLocalPath({ path: decodeURIComponent(pathname) })
    },
  }
}
