import { expect, test } from 'vitest'
import { readManifest } from './program-manifest'

test('a manifest without sense is told as one, and keeps the server from nothing else', () => {
  const odd = { toString: 5 }
  const need = { path: odd, name: 'KEY', domains: [odd, ['a.test']] }
  const login = { host: 'a.test', cookies: [odd, 'id'] }
  const { manifest, errors } = readManifest(
    JSON.stringify({
      name: odd,
      version: odd,
      pages: [odd, ['main'], 'main'],
      permissions: { net: need, vault: [need], secrets: [need, { ...need, login }] },
    }),
  )
  expect(manifest).toMatchObject({
    pages: ['main'],
    net: { domains: [] },
    vault: [],
    secrets: [{ domains: [] }, { login: { cookies: ['id'] } }],
  })
  expect(errors).toHaveLength(6)
})
