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
