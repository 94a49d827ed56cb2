import { useStore } from '@/foundation/state/store'
import { useTimeFormat } from '@/foundation/time/use-time-format'
import type { MiniprogTranslate } from '../texts/use-miniprog-t'
import type { OpenProgram } from './open-program'

/** The one thing that the user should know about what they see. */
export function RunnerBanner({ program, t }: { program: OpenProgram; t: MiniprogTranslate }) {
  const { dateTime } = useTimeFormat()
  const { hasUpdate, cachedAt } = useStore(program.session.store, (state) => state)
  const isOffline = useStore(program.screen, (state) => state.isOffline)
  if (hasUpdate) {
    return (
      <div className="m-runner-banner" role="status">
        <span>{t('miniprog.update_ready')}</span>
        <button
          type="button"
          className="m-button is-quiet is-small"
          onClick={() => program.session.applyUpdate()}
        >
          {t('miniprog.update_apply')}
        </button>
      </div>
    )
  }
  if (cachedAt === null && !isOffline) return null
  return (
    <div className="m-runner-banner" role="status">
      {cachedAt === null
        ? t('miniprog.offline')
        : t('miniprog.offline_cached', { time: dateTime(cachedAt) })}
    </div>
  )
}
