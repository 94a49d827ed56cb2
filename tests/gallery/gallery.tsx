// Every control and icon on one page, to look at: `npm run dev`, then /tests/gallery/.
// The address chooses what it starts with: ?theme=dark&palette=mint&lang=zh

import { StrictMode, useLayoutEffect, useState } from 'react'
import { createRoot } from 'react-dom/client'
import '@/foundation/styles/index.css'
import './gallery.css'
import { COLOR_PALETTES, isColorPalette } from '@/foundation/theme/palette'
import type { ColorPalette } from '@/foundation/theme/palette-tables'
import { applyTheme, type ResolvedTheme } from '@/foundation/theme/theme'
import { SegmentedControl } from '@/foundation/widgets/SegmentedControl'
import { Buttons, Dialogs, Fields, Messages, Rows, Swipes } from './controls'
import { Figures } from './figure-sheet'
import { Icons } from './icon-sheet'
import { type Language, LanguageContext } from './language'

const start = new URLSearchParams(location.search)
const options = <const T extends string>(values: readonly T[]) =>
  values.map((value) => ({ value, label: value }))

function Gallery() {
  const [theme, setTheme] = useState<ResolvedTheme>(
    start.get('theme') === 'light' ? 'light' : 'dark',
  )
  const named = start.get('palette')
  const [palette, setPalette] = useState<ColorPalette>(isColorPalette(named) ? named : 'violet')
  const [language, setLanguage] = useState<Language>(start.get('lang') === 'zh' ? 'zh' : 'en')

  useLayoutEffect(() => {
    applyTheme({ preference: theme, resolved: theme, palette })
    document.documentElement.lang = language === 'zh' ? 'zh-CN' : 'en'
  }, [theme, palette, language])

  return (
    <LanguageContext value={language}>
      <main className="m-page">
        <div className="gallery-stack">
          <SegmentedControl
            label="Theme"
            options={options(['light', 'dark'])}
            value={theme}
            onChange={setTheme}
          />
          <SegmentedControl
            label="Palette"
            options={options(COLOR_PALETTES)}
            value={palette}
            onChange={setPalette}
          />
          <SegmentedControl
            label="Language"
            options={options(['en', 'zh'])}
            value={language}
            onChange={setLanguage}
          />
        </div>
        <Rows />
        <Buttons />
        <Fields />
        <Messages />
        <Swipes />
        <Dialogs />
        <Figures />
        <Icons />
      </main>
    </LanguageContext>
  )
}

const root = document.getElementById('root')
if (root) {
  createRoot(root).render(
    <StrictMode>
      <Gallery />
    </StrictMode>,
  )
}
