/*
 * Draws three segmented controls, for light or dark mode, colour palette and language. Each shows
 * the preference held by the theme or i18n hook and passes a choice straight to that hook's
 * setter, so no state is kept here and there is no save step.
 */
import { useI18n } from '@/foundation/i18n/I18nProvider'
import { COLOR_PALETTES, PALETTE_SWATCHES } from '@/foundation/theme/palette'
import { useTheme } from '@/foundation/theme/use-theme'
import { IconGlobe, IconHalfCircle, IconMoon, IconSun } from '@/foundation/widgets/icons'
import { Section } from '@/foundation/widgets/Section'
import { SegmentedControl } from '@/foundation/widgets/SegmentedControl'

export function AppearanceSection() {
  const { t, locale, setLocalePreference } = useI18n()
  // The mode control gets `theme.preference`, not the mode it resolves to: 'auto' is a choice of
  // its own, and with a resolved 'dark' its segment could never appear as chosen. The language
  // control reads `locale.preference` for the same reason. Palette options are built from
  // COLOR_PALETTES, so a new palette also needs a swatch in PALETTE_SWATCHES and a text under
  // `settings.palette.` plus its value.
  const { theme, setPreference, setPalette } = useTheme()

  return (
    <Section title={t('mobile.settings.appearance_language')}>
      <div className="m-row is-stacked">
        <span className="m-row-title">{t('settings.appearance')}</span>
        <SegmentedControl
          label={t('settings.appearance')}
          value={theme.preference}
          onChange={setPreference}
          options={[
            { value: 'auto', label: t('settings.auto'), icon: <IconHalfCircle /> },
            { value: 'light', label: t('settings.light'), icon: <IconSun /> },
            { value: 'dark', label: t('settings.dark'), icon: <IconMoon /> },
          ]}
        />
      </div>
      <div className="m-row is-stacked">
        <span className="m-row-title">{t('settings.palette')}</span>
        <SegmentedControl
          stacked
          label={t('settings.palette')}
          value={theme.palette}
          onChange={setPalette}
          options={COLOR_PALETTES.map((value) => ({
            value,
            label: t(`settings.palette.${value}`),
            icon: <span className="m-swatch" style={{ background: PALETTE_SWATCHES[value] }} />,
          }))}
        />
      </div>
      <div className="m-row is-stacked">
        <span className="m-row-title">{t('settings.language')}</span>
        <SegmentedControl
          label={t('settings.language')}
          value={locale.preference}
          onChange={(preference) => void setLocalePreference(preference)}
          options={[
            { value: 'auto', label: t('settings.auto'), icon: <IconGlobe /> },
            { value: 'en', label: t('settings.en') },
            { value: 'zh', label: t('settings.zh') },
          ]}
        />
      </div>
    </Section>
  )
}
