import { expect, test } from 'vitest'
import { translate } from '@/foundation/i18n/translate'
import type { AskedPermission } from './permission-request'
import { permissionScopeOptions } from './permission-scopes'
import { permissionDescription, permissionHint, permissionTargetPath } from './permission-texts'
import { quoteShellTokens, tokenizeShellCommand } from './shell-words'
import { vaultRelativePath } from './vault-relative-path'

const t = translate.bind(null, 'en')
const ask = (request: Partial<AskedPermission>): AskedPermission => ({
  operation: 'write',
  path: 'notes/plan.md',
  description: 'Access notes/plan.md',
  ...request,
})

test.each([
  ['', ''],
  [' / ', ''],
  ['notes/daily/', 'notes/daily'],
  ['Work/Vault/keys.md', 'Work/Vault/keys.md'],
  ['C:\\Users\\ann\\Vault\\notes\\a.md', 'notes/a.md'],
  ['/home/ann/Vault', ''],
  ['/home/ann/Vaulted/a.md', null],
  ['/etc/hosts', null],
])('the path %j among the notes', (path, relative) => {
  expect(vaultRelativePath(path)).toBe(relative)
})

test.each<[string, Partial<AskedPermission>, string[]]>([
  ['all notes', { workspaceId: 'vault', path: '/' }, ['vault: Entire Notes library']],
  [
    'a note at the top',
    { workspaceId: 'vault', path: 'a.md' },
    ['directory: Entire Notes library', 'file: a.md', 'vault: Entire Notes library'],
  ],
  [
    'a file of a Windows computer',
    { path: 'C:\\work\\a.txt' },
    ['directory: C:\\work/∗', 'file: C:\\work\\a.txt'],
  ],
  [
    'an address',
    { operation: 'network', path: 'x', network: { host: 'FE80::1', port: 443 } },
    ['endpoint: [fe80::1]:443', 'host: [fe80::1] (any port)'],
  ],
  [
    'a command',
    {
      operation: 'exec',
      exec: { tool: 'shell.run', command: "ls 'my files'", suggestedPrefix: 'ls' },
    },
    ['prefix: Commands starting with: ls', "exact: Only this command: ls 'my files'"],
  ],
  [
    'a command that turns its letters around',
    { operation: 'exec', exec: { tool: 'shell.run', suggestedPrefix: 'cat \u202Efdp.exe' } },
    ['prefix: Commands starting with: cat \uFFFDfdp.exe'],
  ],
  [
    'a command that a shell may read otherwise',
    { operation: 'exec', exec: { tool: 'shell.run', command: 'ls | sh' } },
    [],
  ],
  ['a command of another tool', { operation: 'exec', exec: { tool: 'x', command: 'ls' } }, []],
])('"always allow" for %s', (_, request, options) => {
  const offered = permissionScopeOptions(ask(request), t)
  expect(offered.map(({ value, label }) => `${value}: ${label}`)).toEqual(options)
})

test('a question about notes is asked in words, with the path as the user knows it', () => {
  const request = ask({ workspaceId: 'vault', path: '/home/ann/Vault/notes/plan.md' })
  expect(permissionDescription(request, t)).toBe('Write “notes/plan.md” in Notes')
  expect(permissionTargetPath(request, t)).toBe('notes/plan.md')
  const reversed = ask({ path: '/home/ann/\u202Efdp.exe', description: 'Run \u202Efdp.exe' })
  expect(permissionTargetPath(reversed, t)).toBe('/home/ann/\uFFFDfdp.exe')
  expect(permissionDescription(reversed, t)).toBe('Run \uFFFDfdp.exe')
  const strange = ask({ workspaceId: 'vault', path: '', operation: 'stat' })
  expect(permissionDescription(strange, t)).toBe('Access the Notes library')
  expect(permissionHint(ask({}), t)).toBe(
    'The agent wants to write this file. This is outside your workspace.',
  )
})

test.each([
  ['git commit -m "a \\"b\\""', ['git', 'commit', '-m', 'a "b"']],
  ["echo 'it'\\''s' ''", ['echo', "it's", '']],
  ['A=1 ls', null],
  ['echo "$HOME"', null],
  ["echo 'open", null],
  ['echo a\\', null],
  ['  ', null],
])('the words of %s', (command, words) => {
  expect(tokenizeShellCommand(command)).toEqual(words)
  if (words) expect(tokenizeShellCommand(quoteShellTokens(words))).toEqual(words)
})
