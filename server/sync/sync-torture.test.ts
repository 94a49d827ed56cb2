import { beforeAll, expect, it, vi } from 'vitest'
import { type Damage, simulateSync } from './simulation/sync-simulation'

/**
 * `SYNC_SEEDS=5000 npx vitest run server/sync/sync-torture` looks for rare damage for an hour;
 * `SYNC_SEED=123` repeats one run exactly; both together begin with that one.
 */
const { SYNC_SEED = '1', SYNC_SEEDS = process.env.SYNC_SEED ? '1' : '60' } = process.env
const seeds = Array.from({ length: Number(SYNC_SEEDS) }, (_, index) => Number(SYNC_SEED) + index)

const NONE: Damage = { lostWords: [], differences: [], needlessCopies: [] }

beforeAll(() => {
  for (const level of ['info', 'warn', 'error'] as const) vi.spyOn(console, level).mockReturnValue()
})

it('loses no word and ends in agreement, whatever fails on the way', { timeout: 0 }, async () => {
  for (const seed of seeds) {
    const damage = await simulateSync(seed)
    expect(damage, `SYNC_SEED=${seed} repeats it`).toEqual(NONE)
  }
})
