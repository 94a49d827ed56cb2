import { expect, it } from 'vitest'
import { deliveryFileExtension, deliveryMediaKind } from './delivered-files'
import { normalizeWorkspacePath } from './workspace-paths'

it.each([
  ['workspace/a/./b/../c.md', '/workspace/a/c.md'],
  ['/workspace', '/workspace'],
  ['workspace/', '/workspace'],
  ['a\\b.md', '/workspace/a/b.md'],
  ['/etc/passwd', '/workspace/etc/passwd'],
  ['workspaces/a', '/workspace/workspaces/a'],
])('the path %j is %s', (path, normalized) => {
  expect(normalizeWorkspacePath(path)).toBe(normalized)
})

it.each([
  [' ', 'path is required'],
  ['../x', 'path escapes workspace root'],
  ['/workspace/a/../../x', 'path escapes workspace root'],
  ['a/C:/x', 'path contains invalid segment'],
  ['a/~', 'path contains invalid segment'],
  ['a\0', 'path contains invalid characters'],
  ['a'.repeat(513), 'path exceeds 512 characters'],
])('the path %j is refused', (path, message) => {
  expect(() => normalizeWorkspacePath(path)).toThrow(message)
})

it.each([
  ['/workspace/a.b/Film.MOV', '', 'mov', 'video'],
  ['song.ogg', '', 'ogg', 'audio'],
  ['file', 'video/ogg', '', 'video'],
  ['.env', 'text/plain', '', null],
  ['file.', '', '', null],
])('%s of type %j has the extension %j and the media kind %s', (path, type, extension, kind) => {
  expect(deliveryFileExtension(path)).toBe(extension)
  expect(deliveryMediaKind(path, type)).toBe(kind)
})
