export type ColorPalette = 'violet' | 'sky' | 'mint' | 'peach' | 'mist'

type Row = [violet: string, sky: string, mint: string, peach: string, mist: string]

const DARK_ROWS = {
  accent: ['#8b80ff', '#7ebfd9', '#7dcfb6', '#e8b888', '#9bb8d4'],
  bright: ['#9e92ff', '#9ad0e6', '#95dcc6', '#f0c49a', '#b0c8de'],
  hover: ['#a89fff', '#b0dced', '#a8e4d0', '#f5d0ae', '#c2d4e6'],
  button: ['#776be5', '#4a9ec7', '#3d9a78', '#d4894a', '#6a8fad'],
  buttonHover: ['#8a7ef2', '#5aafd4', '#4aab87', '#e09858', '#7a9fbd'],
  strong: ['#5c4dff', '#3a8fbf', '#2d7a5e', '#c47a3a', '#5a7fa3'],
  strongHover: ['#4a3cff', '#2f7ea8', '#256b52', '#b06c32', '#4d6f8c'],
  mid: ['#756be3', '#4a9ec7', '#3d9a78', '#d4894a', '#6a8fad'],
  brandStart: ['#9e94ff', '#7ebfd9', '#7dcfb6', '#f0b27a', '#9bb8d4'],
  brandEnd: ['#5d4dd6', '#3a8fbf', '#3a9a7a', '#d4783c', '#5a7fa3'],
  bgDeep: ['#1b1a24', '#141a1f', '#141c19', '#1c1814', '#15181c'],
  bg: ['#2a2932', '#1a242c', '#1a2622', '#26201a', '#1c2228'],
  bgRaised: ['#2d2a42', '#1e2c36', '#1e2e28', '#2e261e', '#222a32'],
  bgHover: ['#302e42', '#243440', '#243630', '#363024', '#283038'],
  bgStrong: ['#25223b', '#182830', '#182820', '#241e18', '#1a2228'],
  avatar: ['#403979', '#2a5570', '#2a5c4a', '#6a4a30', '#3a5068'],
  avatarUser: ['#3e3870', '#2e5a74', '#2e634f', '#705034', '#3e5570'],
  avatarBorder: ['#665acd', '#4a9ec7', '#3d9a78', '#d4894a', '#6a8fad'],
  border: ['#4a4570', '#3a5568', '#3a5c50', '#5c4a38', '#3a4e60'],
  borderSoft: ['#4a4575', '#3f5c70', '#3f6658', '#665240', '#405568'],
  borderBright: ['#897ef0', '#7ebfd9', '#7dcfb6', '#e8b888', '#9bb8d4'],
  strongBorder: ['#534b94', '#3a6a82', '#3a6a58', '#6a5038', '#3a5470'],
  strongSoft: ['#5d578d', '#447890', '#447860', '#785c40', '#446080'],
  text: ['#9e92ff', '#9ad0e6', '#95dcc6', '#f0c49a', '#b0c8de'],
  textMuted: ['#a49af3', '#8ec6dc', '#88d4bc', '#e8b888', '#9bb8d4'],
  textSoft: ['#b3a0f0', '#a8d6e8', '#a8e4d0', '#f5d0ae', '#c2d4e6'],
  textCode: ['#d0cbff', '#c5e6f2', '#c5f0e0', '#f8e0c8', '#d4e2ee'],
  textBright: ['#c4bcff', '#b8dff0', '#b8ead8', '#f5d8b8', '#c8d8e8'],
  textStrong: ['#e9e7ff', '#e5f4fa', '#e5f8f0', '#faf0e5', '#eaf0f6'],
  textFaint: ['#aaa8c1', '#8aa0ae', '#8aa89c', '#aea090', '#8a98a8'],
  tag: ['#b9b1f1', '#9ad0e6', '#95dcc6', '#f0c49a', '#b0c8de'],
  tagBg: ['#2b2938', '#1e2a32', '#1e2e28', '#2a221c', '#1e262e'],
  pillBg: ['#302d48', '#1e3040', '#1e3028', '#302820', '#222a34'],
  pill: ['#c4bfff', '#b8dff0', '#b8ead8', '#f5d8b8', '#c8d8e8'],
  borderAccent: ['#7166d6', '#4a9ec7', '#3d9a78', '#d4894a', '#6a8fad'],
  mobileAccent: ['#6e56cf', '#4a9ec7', '#3d9a78', '#d4894a', '#6a8fad'],
  mobileSoft: ['#9b8afb', '#7ebfd9', '#7dcfb6', '#e8b888', '#9bb8d4'],
  mobileBg: ['#101114', '#101114', '#101114', '#101114', '#101114'],
  mobileSurface: ['#18191e', '#18191e', '#18191e', '#18191e', '#18191e'],
  mobileRaised: ['#1f2028', '#1f2028', '#1f2028', '#1f2028', '#1f2028'],
  mobileBorder: ['#2a2b33', '#2a2b33', '#2a2b33', '#2a2b33', '#2a2b33'],
  mobileText: ['#e4e5ea', '#e4e5ea', '#e4e5ea', '#e4e5ea', '#e4e5ea'],
  mobileTextDim: ['#8b8d98', '#8b8d98', '#8b8d98', '#8b8d98', '#8b8d98'],
} satisfies Record<string, Row>

type AccentSlot = keyof typeof DARK_ROWS

const LIGHT_ROWS: Record<AccentSlot, Row> = {
  accent: ['#6f61e6', '#2f7ea8', '#2d7a5e', '#c47a3a', '#4d6f8c'],
  bright: ['#6759e0', '#2a739c', '#286e54', '#b86e32', '#456480'],
  hover: ['#5d4fd9', '#256890', '#23624a', '#a8622c', '#3d5974'],
  button: ['#6a5bd8', '#2f7ea8', '#2d7a5e', '#c47a3a', '#4d6f8c'],
  buttonHover: ['#7a6ce6', '#3a8fbf', '#3d9a78', '#d4894a', '#6a8fad'],
  strong: ['#5c4dff', '#256890', '#23624a', '#a8622c', '#3d5974'],
  strongHover: ['#4a3cff', '#1f5a7c', '#1e5440', '#945624', '#354e68'],
  mid: ['#756be3', '#3a8fbf', '#3d9a78', '#d4894a', '#6a8fad'],
  brandStart: ['#8d82f5', '#7ebfd9', '#7dcfb6', '#f0b27a', '#9bb8d4'],
  brandEnd: ['#5d4dd6', '#2f7ea8', '#2d7a5e', '#c47a3a', '#4d6f8c'],
  bgDeep: ['#f0eeff', '#eef5f9', '#eef7f3', '#faf4ee', '#f0f3f6'],
  bg: ['#edeafb', '#e8f1f6', '#e6f3ed', '#f6eee6', '#e8eef3'],
  bgRaised: ['#e9e4fb', '#e0ecf3', '#dceee6', '#f0e6dc', '#e0e8ee'],
  bgHover: ['#e3ddf8', '#d6e6f0', '#d0e6dc', '#e8dcd0', '#d4dee6'],
  bgStrong: ['#e6e1f9', '#e2edf4', '#e0f0e8', '#f2e8e0', '#e4ebf0'],
  avatar: ['#6a5cd8', '#2f7ea8', '#2d7a5e', '#c47a3a', '#4d6f8c'],
  avatarUser: ['#7266da', '#3a8fbf', '#3d9a78', '#d4894a', '#6a8fad'],
  avatarBorder: ['#8579e2', '#5aafd4', '#4aab87', '#e09858', '#7a9fbd'],
  border: ['#c2baf2', '#b5d0e0', '#b0d8c8', '#e0c8b0', '#b8c8d4'],
  borderSoft: ['#cdc6f3', '#c2d8e6', '#bee0d2', '#e8d4c0', '#c4d2dc'],
  borderBright: ['#8b7ef0', '#4a9ec7', '#3d9a78', '#d4894a', '#6a8fad'],
  strongBorder: ['#b9b0f0', '#a8c8da', '#a0d0be', '#d8c0a8', '#a8bcc8'],
  strongSoft: ['#c7c0f3', '#b8d4e2', '#b0dcc8', '#e0ccb4', '#b8cad4'],
  text: ['#5f51d3', '#2a739c', '#286e54', '#b86e32', '#456480'],
  textMuted: ['#6257cd', '#2f7ea8', '#2d7a5e', '#c47a3a', '#4d6f8c'],
  textSoft: ['#6f5fd0', '#3a8fbf', '#3d9a78', '#d4894a', '#6a8fad'],
  textCode: ['#5c4ed0', '#256890', '#23624a', '#a8622c', '#3d5974'],
  textBright: ['#5346c8', '#1f5a7c', '#1e5440', '#945624', '#354e68'],
  textStrong: ['#3f339e', '#184a68', '#184438', '#7a461c', '#2a3e54'],
  textFaint: ['#7c75a6', '#6a8494', '#6a9080', '#988070', '#708090'],
  tag: ['#5f52c8', '#2a739c', '#286e54', '#b86e32', '#456480'],
  tagBg: ['#eceafa', '#e8f1f6', '#e6f3ed', '#f6eee6', '#e8eef3'],
  pillBg: ['#e8e4fb', '#e0ecf3', '#dceee6', '#f0e6dc', '#e0e8ee'],
  pill: ['#5a4dc9', '#256890', '#23624a', '#a8622c', '#3d5974'],
  borderAccent: ['#7166d6', '#4a9ec7', '#3d9a78', '#d4894a', '#6a8fad'],
  mobileAccent: ['#6a5bd8', '#2f7ea8', '#2d7a5e', '#c47a3a', '#4d6f8c'],
  mobileSoft: ['#8d82f5', '#7ebfd9', '#7dcfb6', '#e8b888', '#9bb8d4'],
  mobileBg: ['#f4f4f6', '#f3f7fa', '#f2f7f4', '#faf6f1', '#f4f6f8'],
  mobileSurface: ['#ffffff', '#ffffff', '#ffffff', '#ffffff', '#ffffff'],
  mobileRaised: ['#f0f1f4', '#f0f1f4', '#f0f1f4', '#f0f1f4', '#f0f1f4'],
  mobileBorder: ['#d6d6de', '#d6e0e8', '#d0ddd6', '#e6dcd2', '#d6dde4'],
  mobileText: ['#1d1e23', '#1d1e23', '#1d1e23', '#1d1e23', '#1d1e23'],
  mobileTextDim: ['#80818d', '#6a8494', '#6a9080', '#988070', '#708090'],
}

export type AccentPalette = Record<AccentSlot, string>

function palettesFrom(rows: Record<AccentSlot, Row>): Record<ColorPalette, AccentPalette> {
  const column = (index: number) =>
    Object.fromEntries(
      Object.entries(rows).map(([slot, colors]) => [slot, colors[index]]),
    ) as AccentPalette
  return { violet: column(0), sky: column(1), mint: column(2), peach: column(3), mist: column(4) }
}

export const DARK_ACCENT_PALETTES = palettesFrom(DARK_ROWS)
export const LIGHT_ACCENT_PALETTES = palettesFrom(LIGHT_ROWS)
