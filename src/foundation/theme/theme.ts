export type ThemePreference = 'auto' | 'light' | 'dark'
export type ResolvedTheme = 'light' | 'dark'
export type ColorPalette = 'violet' | 'sky' | 'mint' | 'peach' | 'mist'

export interface ThemeState {
  preference: ThemePreference
  resolved: ResolvedTheme
  palette: ColorPalette
}
