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
  /** The newest change of each member: its value may be that of an earlier one. */
  const newest = useRef(new Map<string, Partial<Stored>>())

  /** Resolves to whether it is saved. */
  async function change(changes: Partial<Stored>): Promise<boolean> {
    const members = Object.keys(changes)
    for (const member of members) newest.current.set(member, changes)
    setUnsaved((before) => ({ ...before, ...changes }))
    const saving = earlier.current.then(() => run(changes))
    earlier.current = saving
    const isSaved = await saving
    // A member that was changed once more meanwhile waits for its own turn.
    const settled = members.filter((member) => newest.current.get(member) === changes)
    setUnsaved((before) => without(before, settled))
    return isSaved
  }

  return { shown: { ...stored, ...unsaved }, busy, error, change }
}

const without = <Values extends object>(values: Values, members: string[]): Values =>
  Object.fromEntries(
    Object.entries(values).filter(([member]) => !members.includes(member)),
  ) as Values
