import { useRef, useState } from 'react'
import { useLatest } from './use-latest'
import { useReason } from './use-reason'

/**
 * A stored record whose members the user changes. A new value shows at once and is saved in its turn;
 * if that fails, the stored one returns, with the reason. `save` must leave its answer in `stored`.
 */
export function useSavedChanges<Stored extends object>(
  stored: Stored,
  save: (changes: Partial<Stored>) => Promise<unknown>,
) {
  const [unsaved, setUnsaved] = useState<Partial<Stored>>({})
  const [error, setError] = useState<string | null>(null)
  const latestSave = useLatest(save)
  const reasonOf = useReason()
  const earlier = useRef<Promise<unknown>>(Promise.resolve())
  /** The newest unsaved change of each member: its value may be that of an earlier one. */
  const newest = useRef(new Map<string, Partial<Stored>>())

  /** Resolves to whether it is saved. */
  async function change(changes: Partial<Stored>): Promise<boolean> {
    // What is changed while another change fails must not hide why that one returned.
    if (newest.current.size === 0) setError(null)
    const members = Object.keys(changes)
    for (const member of members) newest.current.set(member, changes)
    setUnsaved((before) => ({ ...before, ...changes }))
    const saving = earlier.current.then(() => latestSave.current(changes))
    earlier.current = saving.catch(() => {})
    const isSaved = await saving.then(
      () => true,
      (reason) => {
        setError(reasonOf(reason))
        return false
      },
    )
    // A member that was changed once more meanwhile waits for its own turn.
    const settled = members.filter((member) => newest.current.get(member) === changes)
    for (const member of settled) newest.current.delete(member)
    setUnsaved((before) => without(before, settled))
    return isSaved
  }

  const busy = Object.keys(unsaved).length > 0
  return { shown: { ...stored, ...unsaved }, busy, error, change }
}

const without = <Values extends object>(values: Values, members: string[]): Values =>
  Object.fromEntries(
    Object.entries(values).filter(([member]) => !members.includes(member)),
  ) as Values
