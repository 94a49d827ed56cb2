import { useRef, useState } from 'react'
import { useAction } from './use-action'

/**
 * A stored record whose members the user changes. A new value shows at once and is saved in its turn;
 * if that fails, the stored one returns, with the reason. `save` must leave its answer in `stored`.
 */
export function useSavedChanges<Stored extends object>(
  stored: Stored,
  save: (changes: Partial<Stored>) => Promise<unknown>,
) {
  const [unsaved, setUnsaved] = useState<Partial<Stored>>({})
  const { busy, error, run } = useAction(save)
  const earlier = useRef<Promise<unknown>>(Promise.resolve())

  /** Resolves to whether it is saved. */
  async function change(changes: Partial<Stored>): Promise<boolean> {
    setUnsaved((before) => ({ ...before, ...changes }))
    const saving = earlier.current.then(() => run(changes))
    earlier.current = saving
    const isSaved = await saving
    // A member that was changed once more meanwhile waits for its own turn.
    setUnsaved((before) => without(before, changes))
    return isSaved
  }

  return { shown: { ...stored, ...unsaved }, busy, error, change }
}

function without<Values extends object>(values: Values, settled: Values): Values {
  const left = Object.entries(values).filter(
    ([member, value]) => settled[member as keyof Values] !== value,
  )
  return Object.fromEntries(left) as Values
}
