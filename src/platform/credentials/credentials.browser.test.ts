import { openDB } from 'idb'
import { expect, it } from 'vitest'
import { openBrowserCredentials } from './credentials.browser'

it('keeps a secret over a reload, and only encrypted', async () => {
  const name = `test-credentials-${crypto.randomUUID()}`
  const [first] = await Promise.all([openBrowserCredentials(name), openBrowserCredentials(name)])
  await first.write('access-token', 'a secret 秘密')
  await first.write('llm-proxy-key', 'key')
  await first.remove('llm-proxy-key')

  const reloaded = await openBrowserCredentials(name)
  expect(await reloaded.read('access-token')).toBe('a secret 秘密')
  expect(await reloaded.read('llm-proxy-key')).toBeNull()

  const database = await openDB(name)
  const [key] = await database.getAll('keys')
  expect(key).toMatchObject({ extractable: false })
  const [secret] = await database.getAll('secrets')
  expect(new TextDecoder().decode(secret.sealed)).not.toContain('a secret')
  expect(JSON.stringify(localStorage)).not.toContain('a secret')
})
