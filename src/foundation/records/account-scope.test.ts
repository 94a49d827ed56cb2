import { expect, test, vi } from 'vitest'
import { ACCOUNT_SCOPE_CHANGED_EVENT, accountScopedKey, setAccountScope } from './account-scope'

test('keys belong to the bound account, and the window hears of every binding', () => {
  const window = new EventTarget()
  vi.stubGlobal('window', window)
  const onChanged = vi.fn()
  window.addEventListener(ACCOUNT_SCOPE_CHANGED_EVENT, () => onChanged(accountScopedKey('k')))
  expect(accountScopedKey('k')).toBe('acct:anonymous:k')
  for (const id of [' u1 ', 'u1', ' ', null]) setAccountScope(id)
  expect(onChanged.mock.calls.flat()).toEqual([
    'acct:u1:k',
    'acct:u1:k',
    'acct:anonymous:k',
    'acct:anonymous:k',
  ])
})
