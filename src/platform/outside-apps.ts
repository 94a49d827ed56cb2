/** Hands pages and files over to something outside the app. Only http and https URLs are opened. */
export interface OutsideApps {
  openInAppBrowser(url: string): Promise<void>
  /** Opens a file of the data directory in the system's app for it; a browser downloads it. */
  openFile(path: string, mimeType: string): Promise<void>
}
