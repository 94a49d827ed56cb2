export type Unsubscribe = () => void

export interface AppLifecycle {
  /** The link that started the app; given out once per process, so that a reload does not replay it. */
  takeLaunchUrl(): Promise<string | null>
  onUrlOpen(listener: (url: string) => void): Unsubscribe
  onActiveChange(listener: (active: boolean) => void): Unsubscribe
  /** Android's Back button; `canGoBack` tells whether the web view has a page to return to. */
  onBackButton(listener: (canGoBack: boolean) => void): Unsubscribe
  exit(): Promise<void>
}
