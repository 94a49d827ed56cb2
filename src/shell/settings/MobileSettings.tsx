/*
 * Shows one settings screen at a time, looked up by id in SETTINGS_SCREENS, and falls back to the
 * root list when the entry has no component. The parent owns the current id; back handling and
 * screens ask for a change through `onScreenChange`. Scroll position and the last visited screen
 * are remembered here, because the page element is replaced with each screen.
 */
import { type UIEvent, useEffect, useLayoutEffect, useRef, useState } from 'react'
import { useI18n } from '@/foundation/i18n/I18nProvider'
import { useBackHandler } from '@/foundation/layout/back-handlers'
import { type MobileSettingsProps, SettingsRoot } from './SettingsRoot'
import { SETTINGS_SCREENS, type SettingsScreenId } from './settings-screens'
import { useSettingsData } from './use-settings-data'
import './settings.css'

export function MobileSettings(props: MobileSettingsProps) {
  const { active, screen, onScreenChange, cloudStorage } = props
  const { t } = useI18n()
  const data = useSettingsData(active)
  const { page, cameFrom, rememberScroll } = useReturnToRoot(screen)

  const { title, parent, Screen } = SETTINGS_SCREENS[screen]
  // A screen whose parent has a parent itself is two steps from the root; otherwise 1 is passed.
  // The root has no parent and so registers no back handler.
  const stepsToRoot = parent && SETTINGS_SCREENS[parent].parent ? 2 : 1
  useBackHandler(parent ? () => onScreenChange(parent) : undefined, stepsToRoot)

  return (
    <section
      key={screen}
      ref={page}
      tabIndex={-1}
      aria-label={t(title)}
      className="m-page m-settings"
      onScroll={rememberScroll}
    >
      {Screen ? (
        <Screen data={data} cloudStorage={cloudStorage} onScreenChange={onScreenChange} />
      ) : (
        <SettingsRoot {...props} data={data} cameFrom={cameFrom} />
      )}
    </section>
  )
}

/** Whoever comes back to the first screen goes on where they left it, by touch and by keys. */
function useReturnToRoot(screen: SettingsScreenId) {
  const page = useRef<HTMLElement>(null)
  const rootScroll = useRef(0)
  const [cameFrom, setCameFrom] = useState<SettingsScreenId | null>(null)

  // Never reset on the root: there it must still name the screen just left.
  useEffect(() => {
    if (screen !== 'root') setCameFrom(screen)
  }, [screen])

  // Runs before the browser paints, so the new page element isn't first seen at the top and then
  // jumping.
  useLayoutEffect(() => {
    if (screen === 'root' && page.current) page.current.scrollTop = rootScroll.current
    // What led here is gone, and the focus with it: keys and screen readers go on from the new screen.
    if (document.activeElement === document.body) page.current?.focus({ preventScroll: true })
  }, [screen])

  const rememberScroll = ({ currentTarget }: UIEvent) => {
    if (screen === 'root') rootScroll.current = currentTarget.scrollTop
  }
  return { page, cameFrom, rememberScroll }
}
