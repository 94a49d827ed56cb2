import { type ReactNode, useEffect } from 'react'
import type { ResolvedTheme } from '@/foundation/theme/theme'
import { useTheme } from '@/foundation/theme/use-theme'
import { getHost } from '@/platform/host'
import { IS_ANDROID } from '@/platform/platform-name'

/** The colours of the top bar in each theme, whatever the palette. */
const BACKGROUNDS: Record<ResolvedTheme, string> = { light: '#f4f4f6', dark: '#18191e' }

export async function applyStatusBarTheme(theme: ResolvedTheme): Promise<void> {
  try {
    const { statusBar } = getHost()
    await statusBar.setStyle(theme)
    if (IS_ANDROID) await statusBar.overlayWithBackground(BACKGROUNDS[theme])
  } catch {
    // A status bar of the wrong colour is no reason to bother anybody.
  }
}

export function StatusBarThemeSync({ children }: { children: ReactNode }) {
  const { resolved } = useTheme().theme
  useEffect(() => void applyStatusBarTheme(resolved), [resolved])
  return children
}
