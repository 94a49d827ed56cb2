import { expect, it, vi } from 'vitest'
import { UnsavedTexts } from './unsaved-texts'

it('knows the unsaved notes of a folder, saves them and drops them', async () => {
  const unsaved = new UnsavedTexts()
  const editor = () => ({ save: vi.fn(async () => undefined), drop: vi.fn() })
  const [plan, planner] = [editor(), editor()]
  const release = unsaved.hold('work/plan.md', plan)
  unsaved.hold('work-old/planner.md', planner)

  expect(unsaved.has('work')).toBe(true)
  expect(unsaved.has('work/plan')).toBe(false)
  await unsaved.save('work')
  expect(plan.save).toHaveBeenCalledOnce()
  expect(planner.save).not.toHaveBeenCalled()
  release()
  expect(unsaved.has('work/plan.md')).toBe(false)

  unsaved.drop('work-old/planner.md')
  expect(planner.drop).toHaveBeenCalledOnce()
  expect(unsaved.has('')).toBe(false)
})

it('tries all texts before it tells of one that could not be saved', async () => {
  const unsaved = new UnsavedTexts()
  const saved: string[] = []
  unsaved.hold('full.md', { save: () => Promise.reject(new Error('No space')), drop: () => {} })
  const save = async () => {
    await new Promise((resolve) => setTimeout(resolve, 5))
    saved.push('slow')
  }
  unsaved.hold('slow.md', { save, drop: () => {} })
  await expect(unsaved.save()).rejects.toThrow('No space')
  expect(saved).toEqual(['slow'])
})
