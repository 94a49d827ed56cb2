import { useState } from 'react'
import { useI18n } from '@/foundation/i18n/I18nProvider'
import { Section } from '@/foundation/widgets/Section'
import { type LimitTexts, limitTexts, PAPERCLIP_LIMITS, readLimits } from './paperclip-settings'
import type { PaperclipPartProps } from './paperclip-work'

/** How often the orbel may be woken and act, beside how often it did today. */
export function LimitsSection({ work, connector, save }: PaperclipPartProps) {
  const { t } = useI18n()
  const [edits, setEdits] = useState<Partial<LimitTexts>>({})
  const stored = limitTexts(connector)
  const texts = { ...stored, ...edits }
  const limits = readLimits(texts)
  const isChanged = PAPERCLIP_LIMITS.some(({ key }) => texts[key] !== stored[key])
  const { usage = { wakesToday: 0, actionsToday: 0 } } = connector
  const today = t('paperclip.usage_today', {
    wakes: usage.wakesToday,
    wakeLimit: stored.dailyWakeLimit,
    actions: usage.actionsToday,
    actionLimit: stored.dailyActionLimit,
  })

  return (
    <form
      className="m-section"
      noValidate
      onSubmit={async (event) => {
        event.preventDefault()
        if (limits && (await save(limits))) setEdits({})
      }}
    >
      <Section title={t('paperclip.section.limits')} note={today}>
        {PAPERCLIP_LIMITS.map(({ key, label, hint, min, max }) => (
          <label key={key} className="m-row">
            <span className="m-row-main m-row-texts">
              <span>
                <span className="m-row-title">{t(label)}</span>
                <span className="m-row-detail">{`${t(hint)} (${min}–${max})`}</span>
              </span>
            </span>
            <input
              type="number"
              className="m-input"
              min={min}
              max={max}
              disabled={work.busy}
              value={texts[key]}
              onChange={({ target }) => setEdits({ ...edits, [key]: target.value })}
            />
          </label>
        ))}
      </Section>
      <div className="m-orbel-buttons">
        <button type="submit" className="m-button" disabled={work.busy || !isChanged || !limits}>
          {t('paperclip.save_limits')}
        </button>
      </div>
    </form>
  )
}
