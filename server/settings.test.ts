import { expect, test } from 'vitest'
import { readSettings } from './settings'

test.each(['https://host/v1', 'https://host/v1/', 'https://host/v1/chat/completions'])(
  '%s leads to the model, as its provider may write it',
  (url) => {
    const { model } = readSettings({ ORBEL_LLM_URL: url, ORBEL_LLM_MODEL: 'any' }, [])
    expect(model?.url).toBe('https://host/v1')
  },
)
