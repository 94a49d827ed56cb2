import { expect, test } from 'vitest'
import { message } from '../state/test-core'
import { findReplyLinks } from './reply-links'

const u1 = message('u1')
const u2 = message('u2')
const reply = (id: string, answers?: string[], logicalTurnId?: string) =>
  message(id, { replyToMessageIds: answers, logicalTurnId })

test('a reply names its message unless that stands right above it', () => {
  const early = reply('early', ['u0'])
  const first = reply('first')
  const peer = message('u3', { origin: 'peer-send' })
  const rows = [reply('row 1', ['u1'], 'turn'), reply('row 2', ['u1'], 'turn')]
  const others = [reply('to both', ['u1', 'u2']), reply('late', ['u0'])]
  const written = [early, u1, first, u2, peer, ...rows, ...others]
  const shown = [early, u1, u2, peer, first, ...rows, ...others]
  expect([...findReplyLinks(written, shown)]).toEqual([
    ['first', 'u1'],
    ['row 1', 'u1'],
    ['late', 'u0'],
  ])
})
