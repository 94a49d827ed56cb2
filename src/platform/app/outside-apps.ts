/** Hands pages and files over to something outside the app. */
export interface OutsideApps {
  /** Refuses everything but http and https. */
  openInAppBrowser(url: string): Promise<void>
  /** Opens a file of the data directory in the system's app for it; a browser downloads it. */
  openFile(path: string, mimeType: string): Promise<void>
}

/** Links come from messages and notes: one of another kind could run a script or start an app. */
export function requireWebUrl(url: string): string {
  const { protocol, href } = new URL(url)
  if (protocol !== 'https:' && protocol !== 'http:') throw new Error(`This is no web page: ${url}`)
  return href
}
