import type { MemoryRunStart } from '@/api/orbels/cloud-orbel-mind'
import type { Translate } from '@/foundation/i18n/translate'
import type { TextKey } from '@/foundation/strings'

const REFUSALS: Record<string, TextKey> = {
  'nothing-to-merge': 'orbels.details.actions.nothing',
  busy: 'orbels.details.actions.busy',
  'below-threshold': 'orbels.details.actions.below_threshold',
  disabled: 'orbels.details.actions.disabled',
  'outside-window': 'orbels.details.actions.outside_window',
  'session-busy': 'orbels.details.actions.session_busy',
}

/** What became of the wish that an orbel tidies its memory now. */
export function memoryActionResultText(
  t: Translate,
  run: 'nap' | 'dreaming',
  { started, reason = '' }: MemoryRunStart,
): string {
  if (started) return t(`orbels.details.actions.${run}_started`)
  return t(REFUSALS[reason] ?? 'orbels.details.actions.failed')
}
