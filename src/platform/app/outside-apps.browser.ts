import { nameOf } from '../files/data-path'
import type { DataFiles } from '../files/files'
import { type OutsideApps, requireWebUrl } from './outside-apps'

export function createBrowserOutsideApps(files: DataFiles): OutsideApps {
  return {
    async openInAppBrowser(url) {
      window.open(requireWebUrl(url), '_blank', 'noopener')
    },

    async openFile(path, mimeType) {
      const link = document.createElement('a')
      link.href = await files.displayUrl(path, mimeType)
      link.download = nameOf(path)
      link.click()
      // The browser reads the file after the click has returned.
      setTimeout(() => URL.revokeObjectURL(link.href), 60_000)
    },
  }
}
