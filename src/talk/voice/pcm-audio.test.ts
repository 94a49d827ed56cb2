import { expect, test } from 'vitest'
import { floatToPcm16, PcmQueue, resampleTo16k } from './pcm-audio'

test('each sample at 16 kHz is the mean of those that it stands for', () => {
  const block = Float32Array.from({ length: 4096 }, (_, index) => index)
  const heard = resampleTo16k(block, 48_000)
  expect(heard.length).toBe(1365)
  expect([...heard.subarray(0, 3)]).toEqual([1, 4, 7])
  expect([...resampleTo16k(block.subarray(0, 6), 44_100)]).toEqual([0.5, 3])
  expect(resampleTo16k(block, 16_000)).toBe(block)
})

test('loud samples are cut off, not wrapped around', () => {
  const samples = floatToPcm16(Float32Array.of(-2, -1, -0.5, 0, 0.5, 1, 2))
  expect([...samples]).toEqual([-32768, -32768, -16384, 0, 16383, 32767, 32767])
})

test('frames have one length: long blocks are cut, short ones end in silence', () => {
  const queue = new PcmQueue()
  expect(queue.takeFrame()).toBeNull()
  queue.add(new Int16Array(1000).fill(1))
  queue.add(new Int16Array(3000).fill(2))
  const [first, second] = [queue.takeFrame(), queue.takeFrame()]
  expect([first?.length, first?.[999], first?.[1000], first?.[3199]]).toEqual([3200, 1, 2, 2])
  expect([second?.length, second?.[799], second?.[800], second?.[3199]]).toEqual([3200, 2, 0, 0])
  expect(queue.takeFrame()).toBeNull()
})
