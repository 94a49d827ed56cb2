import { expect, test } from 'vitest'
import {
  buildHealthUrl,
  formatVersionLabel,
  isVersionAtLeast,
  readServerVersionHeader,
} from './server-version'

test('the health address has one slash before its path', () => {
  expect(buildHealthUrl('https://orbel.example//')).toBe('https://orbel.example/api/health')
})

test('finds the version in both kinds of headers', () => {
  expect(readServerVersionHeader(new Headers({ 'x-orbel-version': ' 0.31.0 ' }))).toBe('0.31.0')
  expect(readServerVersionHeader({ 'x-ORBEL-version': '0.31.0' })).toBe('0.31.0')
  expect(readServerVersionHeader({ 'X-Orbel-Version': '' })).toBeUndefined()
  expect(readServerVersionHeader(new Headers())).toBeUndefined()
})

test.each([
  ['v0.31.0', '0.30.1', true],
  ['0.30.1', '0.30.1', true],
  ['0.30.10', '0.30.9', true],
  ['1.0.0-beta', '0.99.99', true],
  ['0.30.0', '0.30.1', false],
  ['0.9.9', '1.0.0', false],
  ['0.30', '0.30.1', false],
  [undefined, '0.1.0', false],
])('%s is at least %s: %s', (version, minimum, expected) => {
  expect(isVersionAtLeast(version, minimum)).toBe(expected)
})

test.each([
  ['v0.34.0', ' 0.31.0 ', 'v0.34.0 · api v0.31.0'],
  ['0.34.0', undefined, 'v0.34.0'],
  [undefined, 'v0.31.0', 'api v0.31.0'],
  ['', undefined, undefined],
])('app %s and server %s read %s', (app, server, expected) => {
  expect(formatVersionLabel(app, server)).toBe(expected)
})
