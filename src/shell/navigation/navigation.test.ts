import { expect, test } from 'vitest'
import { backStep, type Navigation, navigate, START } from './navigation'

const at = (place: Partial<Navigation>): Navigation => ({ ...START, ...place })

test('a mini program opened from a chat leads back to it when closed', () => {
  const inMiniprog = navigate(START, {
    openMiniprog: 'clock',
    module: 'miniprog',
    returnTo: 'chat',
  })
  expect(navigate(inMiniprog, { openMiniprog: null })).toMatchObject({
    module: 'chat',
    returnTo: null,
  })
  const throughNotes = navigate(navigate(inMiniprog, { module: 'vault' }), { module: 'miniprog' })
  expect(navigate(throughNotes, { openMiniprog: null }).module).toBe('miniprog')
})

test("a task's chat leads back to the mini programs when left", () => {
  const task = navigate(at({ module: 'miniprog' }), {
    module: 'chat',
    inChat: true,
    returnTo: 'miniprog',
  })
  expect(navigate(task, { inChat: false })).toMatchObject({
    module: 'miniprog',
    returnTo: null,
  })
  expect(navigate(START, { inChat: false }).module).toBe('chat')
})

test.each<[string, Partial<Navigation>, ReturnType<typeof backStep>]>([
  [
    'another module, whatever is open in the chats',
    { module: 'vault', showSessions: true },
    { module: 'chat' },
  ],
  [
    'a conversation',
    { inChat: true, showSessions: true },
    { inChat: false, showChatPanel: false, showSessions: false },
  ],
  ['the chat home', {}, null],
])('Back from %s', (_, place, step) => {
  expect(backStep(at(place), { split: false, inComputerChat: false })).toEqual(step)
})

test('Back leaves a conversation with the computer, but not one that stands beside the list', () => {
  const computer = at({ chatSource: 'computer' })
  expect(backStep(computer, { split: false, inComputerChat: true })).toBe('computer-back')
  const beside = at({ inChat: true })
  expect(backStep(beside, { split: true, inComputerChat: false })).toBeNull()
})
