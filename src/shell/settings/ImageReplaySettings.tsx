/*
 * Lets a developer choose the image replay strategy and, for the rolling window, the number of
 * turns. Settings come in from the parent, are normalized for display, and go back whole through
 * `onChange`; nothing is stored here. The label function is exported so that a summary can name
 * the strategy in the same words.
 */
import { useI18n } from '@/foundation/i18n/I18nProvider'
import type { Translate } from '@/foundation/i18n/translate'
import {
  type ChatSettings,
  type ImageReplayStrategy,
  normalizeChatSettings,
} from '@/foundation/records/client-settings'
import { Row } from '@/foundation/widgets/Row'
import { Section } from '@/foundation/widgets/Section'

/**
 * Sets the order of the options. `satisfies` checks that each entry is a valid strategy, but it
 * doesn't notice when one is left out of the list.
 */
const IMAGE_REPLAY_STRATEGIES = [
  'resend-all',
  'rolling-window',
  'object-storage',
] as const satisfies ImageReplayStrategy[]

const IMAGE_REPLAY_LABEL_KEYS = {
  'resend-all': 'settings.chat.image_replay_resend_all',
  'rolling-window': 'settings.chat.image_replay_rolling_window',
  'object-storage': 'settings.chat.image_replay_object_storage',
} as const

export const imageReplayStrategyLabel = (strategy: ImageReplayStrategy, t: Translate): string =>
  t(IMAGE_REPLAY_LABEL_KEYS[strategy])

/**
 * Rounds first and then holds the result between 1 and 10: 3.6 gives 4, 25 gives 10, and an
 * emptied field, which Number turns into 0, gives 1. The 2 is used for NaN and infinite values.
 */
const clampImageReplayWindow = (turns: number): number =>
  Number.isFinite(turns) ? Math.min(10, Math.max(1, Math.round(turns))) : 2

interface ImageReplaySettingsProps {
  settings: ChatSettings
  onChange: (settings: ChatSettings) => void
}

/** For developers: which images of earlier turns the model gets again. */
export function ImageReplaySettings({ settings, onChange }: ImageReplaySettingsProps) {
  const { t } = useI18n()
  const { imageReplayStrategy, imageReplayWindowTurns } = normalizeChatSettings(settings)
  // Normalized again after merging, so the parent receives a complete settings object even though
  // the caller names one field.
  const change = (changes: Partial<ChatSettings>) =>
    onChange(normalizeChatSettings({ ...settings, ...changes }))

  return (
    <Section
      title={t('settings.chat.image_debug_section')}
      note={t('settings.chat.image_replay_strategy_desc')}
    >
      <label className="m-row is-stacked">
        {t('settings.chat.image_replay_strategy')}
        <select
          className="m-input m-replay-strategy"
          value={imageReplayStrategy}
          onChange={({ target }) =>
            change({ imageReplayStrategy: target.value as ImageReplayStrategy })
          }
        >
          {IMAGE_REPLAY_STRATEGIES.map((strategy) => (
            <option key={strategy} value={strategy}>
              {imageReplayStrategyLabel(strategy, t)}
            </option>
          ))}
        </select>
      </label>
      {imageReplayStrategy === 'rolling-window' && (
        <Row
          title={t('settings.chat.image_replay_window_turns')}
          detail={t('settings.chat.image_replay_window_turns_desc')}
          end={
            <input
              type="number"
              className="m-input"
              aria-label={t('settings.chat.image_replay_window_turns')}
              min={1}
              max={10}
              key={imageReplayWindowTurns}
              defaultValue={imageReplayWindowTurns}
              // Counted when the field is left: a cleared one is about to be filled again.
              onBlur={({ target }) => {
                const turns = clampImageReplayWindow(Number(target.value))
                // Written back by hand because the field is uncontrolled and is rebuilt only when
                // its key, the stored number, changes. With 10 stored and 25 typed, the result is
                // 10 again, the key stays the same, and the field would go on showing 25.
                target.value = String(turns)
                change({ imageReplayWindowTurns: turns })
              }}
            />
          }
        />
      )}
    </Section>
  )
}
