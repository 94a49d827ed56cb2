export type Unsubscribe = () => void

export interface AppLifecycle {
  /** The link that started the app; given out once per process, so that a reload does not replay it. */
  takeLaunchUrl(): Promise<string | null>
  onUrlOpen(listener: (url: string) => void): Unsubscribe
  onActiveChange(listener: (active: boolean) => void): Unsubscribe
  /** Back on Android and in a browser; `canGoBack` tells whether there is a page to return to. */
  onBackButton(listener: (canGoBack: boolean) => void): Unsubscribe
  /** Says how often Back would close something; a browser would leave the app otherwise. */
  keepBackSteps(count: number): void
  exit(): Promise<void>
}
