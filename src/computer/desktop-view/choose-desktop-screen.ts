import type { DesktopScreen, DesktopScreensOverview } from './desktop-api'

export const screenHeldBy = (
  { screens }: Pick<DesktopScreensOverview, 'screens'>,
  orbelId: string | null | undefined,
): DesktopScreen | undefined =>
  orbelId ? screens.find(({ holder }) => holder?.orbelId === orbelId) : undefined

/** The screen to show first: the one asked for, else that of the orbel. */
export function chooseDesktopScreen(
  overview: Pick<DesktopScreensOverview, 'screens'>,
  requested: string | null | undefined,
  orbelId: string | null | undefined,
): string | undefined {
  const screen = screenHeldBy(overview, orbelId) ?? overview.screens[0]
  return requested || screen?.screenId
}
