import { expect, test } from 'vitest'
import { readSettings } from './settings'

test.each(['https://host/v1', 'https://host/v1/', 'https://host/v1/chat/completions'])(
  '%s leads to the model, as its provider may write it',
  (url) => {
    const { model } = readSettings({ ORBEL_LLM_URL: url, ORBEL_LLM_MODEL: 'any' }, [])
    expect(model?.url).toBe('https://host/v1')
  },
)

test.each([
  ['http://localhost:8888', 'http://localhost:8888/search'],
  ['https://host/searxng/', 'https://host/searxng/search'],
  ['http://search/search?language=pt', 'http://search/search?language=pt'],
])('a search service named as %s is asked at %s', (ORBEL_SEARCH_URL, searchUrl) => {
  expect(readSettings({ ORBEL_SEARCH_URL }, [])).toMatchObject({ searchUrl })
})

test('an address without its protocol is refused at the start', () => {
  expect(() => readSettings({ ORBEL_SEARCH_URL: 'localhost:8888' }, [])).toThrow('http://')
})
