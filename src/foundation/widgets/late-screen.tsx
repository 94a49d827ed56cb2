import { type ComponentType, type ReactNode, useCallback, useEffect, useState } from 'react'
import { useI18n } from '@/foundation/i18n/I18nProvider'
import { IconWarning } from '@/foundation/widgets/icons'
import { Placeholder } from '@/foundation/widgets/Placeholder'

interface Late<Props> {
  loaded?: ComponentType<Props>
  load: () => Promise<ComponentType<Props>>
}

/** A screen that is loaded when it is first shown, or before that by `load`. */
export function lateScreen<Props extends object>(
  loadScreen: () => Promise<ComponentType<Props>>,
  whileLoading: ReactNode = null,
) {
  const late: Late<Props> = {
    load: async () => {
      late.loaded ??= await loadScreen()
      return late.loaded
    },
  }
  const show = (props: Props) => (
    <LateScreen late={late} props={props} whileLoading={whileLoading} />
  )
  return Object.assign(show, { load: late.load })
}

/**
 * Where loading fails, it is tried again when the network returns. The user's own try also gets a newer
 * release, whose files have other names.
 */
function LateScreen<Props extends object>({
  late,
  props,
  whileLoading,
}: {
  late: Late<Props>
  props: Props
  whileLoading: ReactNode
}) {
  const [Screen, setScreen] = useState(() => late.loaded)
  const [hasFailed, setHasFailed] = useState(false)

  const tryLoading = useCallback(
    () =>
      late.load().then(
        (screen) => {
          setScreen(() => screen)
          return true
        },
        (error) => {
          console.warn('[MobileShell] a part of the app could not be loaded:', error)
          setHasFailed(true)
          return false
        },
      ),
    [late],
  )

  const isMissing = Screen === undefined
  useEffect(() => {
    if (!isMissing) return
    void tryLoading()
    window.addEventListener('online', tryLoading)
    return () => window.removeEventListener('online', tryLoading)
  }, [isMissing, tryLoading])

  if (Screen) return <Screen {...props} />
  if (!hasFailed) return whileLoading
  const retry = async () => {
    if (!(await tryLoading()) && navigator.onLine) location.reload()
  }
  return <NotLoaded onRetry={() => void retry()} />
}

function NotLoaded({ onRetry }: { onRetry: () => void }) {
  const { t } = useI18n()
  return (
    <Placeholder
      icon={<IconWarning />}
      title={t('mobile.not_loaded')}
      action={
        <button type="button" className="m-button" onClick={onRetry}>
          {t('mobile.not_loaded.retry')}
        </button>
      }
    />
  )
}
