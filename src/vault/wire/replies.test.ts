import { expect, test } from 'vitest'
import { readSyncReply } from './replies'

test.each([5, '5'])('passes on which vault a private transfer belongs to: %j', (vaultDbId) => {
  expect(readSyncReply({ status: 200, vaultDbId }).vaultDbId).toBe(vaultDbId)
})
