import { useEffect, useState } from 'react'
import { useLatest } from '@/foundation/async/use-latest'
import { useI18n } from '@/foundation/i18n/I18nProvider'
import { useStore } from '@/foundation/state/store'
import {
  createHoldToTalk,
  type HoldToTalk,
  type HoldToTalkOptions,
  type HoldToTalkState,
} from './hold-to-talk'

type VoiceInput = HoldToTalkState &
  Pick<HoldToTalk, 'beginHold' | 'bindInputLongPress'> & { isHolding: boolean }

/** Dictation while the user holds a finger on the composer. */
export function useHoldToTalk(options: HoldToTalkOptions): VoiceInput {
  const { t } = useI18n()
  const latest = useLatest({ ...options, t })
  const [hold] = useState(() => createHoldToTalk(() => latest.current))
  useEffect(() => hold.cancel, [hold])

  const state = useStore(hold.store, (state) => state)
  const { beginHold, bindInputLongPress } = hold
  return { ...state, isHolding: state.holdState !== 'idle', beginHold, bindInputLongPress }
}
