import { afterEach, expect, test, vi } from 'vitest'

afterEach(() => vi.unstubAllEnvs())

async function environmentsOf(build: Record<string, string>) {
  for (const [name, value] of Object.entries(build)) vi.stubEnv(`ORBEL_BUILD_${name}`, value)
  vi.resetModules()
  return import('./server-environments')
}

test('each flavour has its own environments', async () => {
  const cn = await environmentsOf({ FLAVOUR: 'cn', SERVER_URL: 'https://cn.example/' })
  expect(Object.keys(cn.SERVER_ENVIRONMENTS)).toEqual(['prod', 'stage', 'dev'])
  expect(cn.environmentServerUrl('stage')).toBe('https://cn.example')

  const intl = await environmentsOf({ FLAVOUR: 'intl' })
  expect(() => intl.environmentServerUrl('stage')).toThrow(
    'Environment "stage" is not available in the intl build.',
  )
})

test('a former address stands for the present server, any other stays as it is', async () => {
  const { resolveLegacyServerUrl } = await environmentsOf({
    SERVER_URL: 'https://now.example',
    FORMER_SERVER_URLS: 'http://old.example https://old.example',
  })
  expect(resolveLegacyServerUrl('http://old.example/')).toBe('https://now.example')
  expect(resolveLegacyServerUrl('https://mine.example/')).toBe('https://mine.example/')
  expect(resolveLegacyServerUrl(null)).toBeUndefined()
})
