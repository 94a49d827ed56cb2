import { useEffect, useState } from 'react'
import type { SplitSide } from '@/foundation/layout/split-layout'
import { readLocal, writeLocal } from '@/foundation/state/local-store'
import { oneOf } from '@/foundation/values/json-values'

const SPLIT_SIDE_KEY = 'orbel.mobile.chat.splitSide'
const SIDES = ['left', 'right', 'none'] as const satisfies SplitSide[]

/** What stands beside the conversation, remembered on the device. */
export function useSplitSide(split: boolean, inConversation: boolean) {
  const [stored, setStored] = useState<SplitSide>(
    () => oneOf(readLocal(SPLIT_SIDE_KEY), SIDES) ?? 'left',
  )

  useEffect(() => void writeLocal(SPLIT_SIDE_KEY, stored), [stored])
  useEffect(() => {
    if (split) setStored((side) => (side === 'none' ? 'left' : side))
  }, [split])

  // The panel belongs to a conversation; without one the list is more use.
  const side = stored === 'right' && !inConversation ? 'left' : stored
  return { side, setSide: setStored }
}
