import { beforeEach, expect, test, vi } from 'vitest'
import { setAccountScope } from '../records/account-scope'
import { stubLocalStorage } from '../state/local-store.stub'
import { pickDefaultModel } from './model-choice'
import { loadModelMemory, recordModelPick } from './model-pick-memory'

beforeEach(() => {
  stubLocalStorage()
  setAccountScope('u1')
})

test('three picks in a row make a model the remembered one of this account', () => {
  for (const id of ['a', 'b', 'a']) recordModelPick(id)
  expect(loadModelMemory()).toEqual({ recentHistory: ['a', 'b', 'a'] })
  for (const id of ['a', 'a', 'b']) recordModelPick(id)
  expect(loadModelMemory()).toEqual({ savedModelId: 'a', recentHistory: ['a', 'a', 'b'] })
  expect(pickDefaultModel([{ id: 'auto' }, { id: 'a' }], loadModelMemory())).toBe('a')
  setAccountScope('u2')
  expect(loadModelMemory()).toEqual({})
})

test('without storage a pick counts for itself', () => {
  vi.stubGlobal('localStorage', undefined)
  expect(recordModelPick('a')).toEqual({ recentHistory: ['a'] })
})
