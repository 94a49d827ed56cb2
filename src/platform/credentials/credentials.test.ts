import { describe, expect, it, vi } from 'vitest'
import { type CredentialStore, loadCredentials } from './credentials'
import { createMemoryCredentials } from './credentials.memory'

describe('loadCredentials', () => {
  it('answers at once and stores in the order of the calls', async () => {
    const store = createMemoryCredentials()
    await store.write('access-token', 'of the last run')
    const credentials = await loadCredentials(store)
    expect(credentials.get('access-token')).toBe('of the last run')
    expect(credentials.get('llm-proxy-key')).toBeNull()

    credentials.set('access-token', 'first')
    credentials.set('access-token', null)
    credentials.set('access-token', 'second')
    credentials.set('llm-proxy-key', 'key')
    credentials.set('llm-proxy-key', null)
    expect(credentials.get('access-token')).toBe('second')
    await credentials.stored()

    const afterRestart = await loadCredentials(store)
    expect(afterRestart.get('access-token')).toBe('second')
    expect(afterRestart.get('llm-proxy-key')).toBeNull()
  })

  it('goes on after a secret that can be neither read nor written', async () => {
    const warn = vi.spyOn(console, 'warn').mockImplementation(() => undefined)
    const working = createMemoryCredentials()
    const store: CredentialStore = {
      ...working,
      read: () => Promise.reject(new Error('locked')),
      write: vi.fn(working.write).mockRejectedValueOnce(new Error('full')),
    }
    const credentials = await loadCredentials(store)
    expect(credentials.get('access-token')).toBeNull()

    credentials.set('access-token', 'lost')
    credentials.set('llm-proxy-key', 'kept')
    await credentials.stored()
    expect(await working.read('llm-proxy-key')).toBe('kept')
    expect(warn).toHaveBeenCalledOnce()
    warn.mockRestore()
  })
})
