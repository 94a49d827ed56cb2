import { expect, test } from 'vitest'
import { renderHook } from 'vitest-browser-react'
import { useRowActions } from './use-row-actions'

test('while one row is worked on, another can be, and the failure of either is told', async () => {
  const { result, act } = await renderHook(() => useRowActions())
  const ends = new Map<string, (failure?: Error) => void>()
  const begin = (row: string) =>
    act(async () => {
      void result.current.run(
        row,
        () =>
          new Promise<void>((resolve, reject) => {
            ends.set(row, (failure) => (failure ? reject(failure) : resolve()))
          }),
      )
    })
  const busy = () => ['a', 'b'].filter(result.current.isBusy)

  await begin('a')
  await begin('b')
  expect(busy()).toEqual(['a', 'b'])
  await act(async () => ends.get('a')?.(new Error('Out of ink')))
  expect(busy()).toEqual(['b'])
  await act(async () => ends.get('b')?.())
  expect(busy()).toEqual([])
  expect(result.current.error).toBe('Out of ink')
})
