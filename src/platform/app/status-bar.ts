export interface StatusBar {
  setStyle(theme: 'light' | 'dark'): Promise<void>
  /** Android only: draws the page below the bar and gives the bar a colour. */
  overlayWithBackground(color: string): Promise<void>
}
