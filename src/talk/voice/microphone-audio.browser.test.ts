import { afterEach, expect, test, vi } from 'vitest'
import { openMicrophone } from './microphone-audio'

afterEach(() => {
  vi.unstubAllGlobals()
  vi.restoreAllMocks()
})

test('says so when the browser runs no sound, and lets go of the microphone', async () => {
  const { stream } = new AudioContext().createMediaStreamDestination()
  vi.spyOn(navigator.mediaDevices, 'getUserMedia').mockResolvedValue(stream)
  class SilentContext extends AudioContext {
    override resume = () => new Promise<void>(() => {})
  }
  vi.stubGlobal('AudioContext', SilentContext)
  const opening = openMicrophone({ onRequestPending() {}, onSamples() {} })
  await expect(opening).rejects.toMatchObject({ name: 'NotFoundError' })
  expect(stream.getTracks().map((track) => track.readyState)).toEqual(['ended'])
})
