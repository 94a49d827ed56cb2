import { expect, test } from 'vitest'
import { hasNonIdentifierSecret, maskSecretValue, scanTextForSecrets } from './secret-scan'

/** Made up here, and put together so that nobody's scanner takes them for real ones. */
const chars = 'aB3dE6gH9jK2mN5pQ8sT1vW4yZ7bC0eF3hJ6kL9nP2rS5uV8xY1zA4cD7'
const some = (count: number) => chars.slice(0, count)
const awsId = `AKIA${some(16).toUpperCase()}`

test.each<[string, string, string[]]>([
  [
    'a private key without its end',
    `-----BEGIN RSA PRIVATE KEY-----\nMIIE${some(20)}`,
    ['private_key'],
  ],
  ['a key known by its prefix', `use sk-ant-${some(30)} please`, ['anthropic_key']],
  ['a key of the common form', `sk-proj-${some(24)}`, ['openai_style_key']],
  ['a token in a request', `Authorization: Bearer ${some(30)}`, ['bearer_token']],
  ['a signed token', `eyJ${some(12)}.eyJ${some(12)}.${some(12)}`, ['jwt']],
  ['an assignment', `api_key = "${some(20)}"`, ['assigned_secret']],
  ['a key named in Chinese', `密钥：${some(32)}`, ['secret_key_context']],
  ['an identifier alone', `the id is ${awsId}`, ['aws_access_key_id']],
  ['an example', `api_key=example-${some(20)}`, []],
  ['one character again and again', `api_key=${'a'.repeat(30)}`, []],
  ['too short a text', 'sk-123456789012', []],
  ['plain words', 'My secret is that I love long walks and quiet mornings.', []],
])('%s', (_, text, kinds) => {
  expect(scanTextForSecrets(text).map(({ ruleId }) => ruleId)).toEqual(kinds)
})

test('a secret beside an identifier is named after its provider', () => {
  const matches = scanTextForSecrets(`${awsId}\nSecretKey: ${some(32)}`)
  expect(matches.map(({ labelEn }) => labelEn)).toEqual([
    'AWS Access Key ID',
    'AWS secret access key',
  ])
  expect(hasNonIdentifierSecret(matches)).toBe(true)
  expect(hasNonIdentifierSecret(scanTextForSecrets(awsId))).toBe(false)
})

test('a long text without secrets is scanned in no time', () => {
  const text = `${'secret key '.repeat(5000)}${'eyJ'.repeat(5000)}`
  const before = process.cpuUsage()
  scanTextForSecrets(text)
  expect(process.cpuUsage(before).user / 1000).toBeLessThan(500)
})

test('a masked value tells its ends at most', () => {
  expect(maskSecretValue('abcdefghijklmnopqrst', true)).toBe('abcdef…qrst')
  expect(maskSecretValue('abcdefghijklmnopqrst', false)).toBe('…qrst')
  expect(maskSecretValue('abcdefghijk', true)).toBe('…')
})
