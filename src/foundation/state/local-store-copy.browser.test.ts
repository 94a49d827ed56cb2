import { beforeEach, expect, it, vi } from 'vitest'
import type { DataFiles } from '@/platform/files/files'
import { createMemoryFiles } from '@/platform/files/files.memory'
import { readLocal, removeLocal, writeLocal } from './local-store'
import { keepLocalStoreCopy } from './local-store-copy'

let files: DataFiles

beforeEach(async () => {
  localStorage.clear()
  files = createMemoryFiles()
  await keepLocalStoreCopy(files)
})

const copied = () => files.readText('local-store.json').then(JSON.parse)

it('brings back what local storage had not written when the app was killed', async () => {
  writeLocal('theme', 'light')
  writeLocal('account', 'ada')
  const onDisk = { ...localStorage }
  writeLocal('theme', 'dark')
  removeLocal('account')
  await expect.poll(() => copied()).toEqual({ ...localStorage })

  localStorage.clear()
  Object.assign(localStorage, onDisk)
  await keepLocalStoreCopy(files)
  expect([readLocal('theme'), readLocal('account')]).toEqual(['dark', null])
})

it('leaves local storage alone when the copy is the older one, or broken', async () => {
  writeLocal('theme', 'light')
  await expect.poll(() => copied()).toMatchObject({ theme: 'light' })
  files.write = () => Promise.reject(new Error('Killed'))
  vi.spyOn(console, 'warn').mockReturnValue()
  writeLocal('theme', 'dark')
  await keepLocalStoreCopy(files)
  expect(readLocal('theme')).toBe('dark')

  files.readText = async () => '{"orbel_local'
  await keepLocalStoreCopy(files)
  expect(readLocal('theme')).toBe('dark')
})
