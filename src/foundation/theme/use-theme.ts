import { useEffect, useState } from 'react'
import { getClient } from '../client-access'
import { DEFAULT_COLOR_PALETTE } from './palette'
import type { ColorPalette } from './palette-tables'
import { applyTheme, currentResolvedTheme, type ThemePreference, type ThemeState } from './theme'

function clientIfReady() {
  try {
    return getClient()
  } catch {
    return undefined
  }
}

const themeOfPage = (): ThemeState => ({
  preference: 'auto',
  resolved: currentResolvedTheme(),
  palette: DEFAULT_COLOR_PALETTE,
})

/**
 * The user's appearance, and the ways to change it. Every user of this hook also keeps the document
 * in step; without a client the page stays as it is.
 */
export function useTheme() {
  const [theme, setTheme] = useState(() => clientIfReady()?.getThemeSync() ?? themeOfPage())

  useEffect(() => {
    const client = clientIfReady()
    if (!client) return
    let active = true
    const adopt = (state: ThemeState) => {
      if (!active) return
      applyTheme(state)
      setTheme(state)
    }
    const stopListening = client.onThemeChanged(adopt)
    client.getTheme().then(adopt, () => {})
    return () => {
      active = false
      stopListening()
    }
  }, [])

  // The client tells its listeners of every change, and so this hook.
  return {
    theme,
    setPreference(preference: ThemePreference) {
      clientIfReady()?.setTheme(preference)
    },
    setPalette(palette: ColorPalette) {
      clientIfReady()?.setColorPalette(palette)
    },
  }
}
