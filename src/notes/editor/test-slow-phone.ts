import { vi } from 'vitest'

/** The editor reads a note for 20 ms a key. Here each of its steps takes longer than that. */
export async function onSlowPhone(act: () => Promise<unknown>): Promise<void> {
  let now = Date.now()
  const clock = vi.spyOn(Date, 'now').mockImplementation(() => {
    now += 30
    return now
  })
  await act().finally(() => clock.mockRestore())
}
