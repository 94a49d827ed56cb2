import type { AccentPalette, ColorPalette } from './palette-tables'

/** In the order in which the picker shows them. */
export const COLOR_PALETTES: readonly ColorPalette[] = ['violet', 'sky', 'mint', 'peach', 'mist']

export const DEFAULT_COLOR_PALETTE: ColorPalette = 'violet'

export const PALETTE_SWATCHES: Record<ColorPalette, string> = {
  violet: '#6e56cf',
  sky: '#4a9ec7',
  mint: '#3d9a78',
  peach: '#d4894a',
  mist: '#6a8fad',
}

export function isColorPalette(value: unknown): value is ColorPalette {
  return (COLOR_PALETTES as readonly unknown[]).includes(value)
}

/** The colour, written #rrggbb, seen through: opacity 0 is clear, 1 is solid. */
function hexToRgba(color: string, opacity: number): string {
  const [red, green, blue] = [1, 3, 5].map((at) => Number.parseInt(color.slice(at, at + 2), 16))
  return `rgba(${red}, ${green}, ${blue}, ${opacity})`
}

/** The custom properties of a palette. The style sheets read only some: look there before you tune one. */
export function paletteCssVariables(colors: AccentPalette): Record<string, string> {
  return {
    '--border-accent': colors.borderAccent,
    '--accent-bg-deep': colors.bgDeep,
    '--accent-bg': colors.bg,
    '--accent-bg-raised': colors.bgRaised,
    '--accent-bg-hover': colors.bgHover,
    '--accent-bg-strong': colors.bgStrong,
    '--accent-avatar': colors.avatar,
    '--accent-avatar-user': colors.avatarUser,
    '--accent-button': colors.button,
    '--accent-button-hover': colors.buttonHover,
    '--accent-button-strong': colors.strong,
    '--accent-button-strong-hover': colors.strongHover,
    '--accent': colors.accent,
    '--accent-bright': colors.bright,
    '--accent-hover': colors.hover,
    '--accent-strong': colors.strongBorder,
    '--accent-strong-soft': colors.strongSoft,
    '--accent-mid': colors.mid,
    '--accent-avatar-border': colors.avatarBorder,
    '--accent-border': colors.border,
    '--accent-border-soft': colors.borderSoft,
    '--accent-border-bright': colors.borderBright,
    '--accent-focus': colors.accent,
    '--accent-text': colors.text,
    '--m-accent': colors.mobileAccent,
    '--m-accent-soft': colors.mobileSoft,
    '--m-accent-text': '#ffffff',
    '--m-bg': colors.mobileBg,
    '--m-surface': colors.mobileSurface,
    '--accent-text-muted': colors.textMuted,
    '--accent-text-soft': colors.textSoft,
    '--accent-text-code': colors.textCode,
    '--accent-text-bright': colors.textBright,
    '--accent-text-strong': colors.textStrong,
    '--accent-text-faint': colors.textFaint,
    '--accent-link': colors.text,
    '--accent-link-table': colors.accent,
    '--accent-tag': colors.tag,
    '--accent-tag-bg': colors.tagBg,
    '--accent-pill-bg': colors.pillBg,
    '--accent-pill': colors.pill,
    '--accent-grad-start': colors.button,
    '--accent-grad-end': colors.bright,
    '--accent-brand-start': colors.brandStart,
    '--accent-brand-end': colors.brandEnd,
    '--accent-avatar-start': colors.brandStart,
    '--accent-avatar-end': colors.brandEnd,
    '--accent-stream': colors.accent,
    '--accent-resizer': hexToRgba(colors.accent, 0.4),
    '--accent-tint-12': hexToRgba(colors.accent, 0.12),
    '--accent-tint-16': hexToRgba(colors.accent, 0.16),
    '--accent-tint-35': hexToRgba(colors.accent, 0.35),
    '--accent-tint-13': hexToRgba(colors.accent, 0.13),
    '--accent-tint-12b': hexToRgba(colors.bright, 0.12),
    '--m-surface-raised': colors.mobileRaised,
    '--m-border': colors.mobileBorder,
    '--m-text': colors.mobileText,
    '--m-text-dim': colors.mobileTextDim,
  }
}
