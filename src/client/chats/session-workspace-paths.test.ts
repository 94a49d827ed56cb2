/*
 * Checks how the names that agents give to files become paths in the chat's folder, and how such
 * paths are shortened for people.
 */
import { expect, it } from 'vitest'
import { resolveSessionWorkspacePath, sessionWorkspaceDisplayPath } from './session-workspace-paths'

it.each([
  ['a.md', 'sessions/id/a.md'],
  ['/workspace/sessions/id/a.md', 'sessions/id/a.md'],
  ['sessions/id/b/a.md', 'sessions/id/b/a.md'],
  ['workspace/a.md', 'sessions/id/a.md'],
  ['/workspace', 'sessions/id'],
  ['', 'sessions/id'],
  ['./', 'sessions/id'],
  ['./a.md', 'sessions/id/a.md'],
  ['../../x', 'sessions/id/x'],
  ['sessions/id/../../other/a.md', 'sessions/id/other/a.md'],
])('an agent that names "%s" means %s', (path, resolved) => {
  // Dots are dropped, not followed: "sessions/id/../../other/a.md" loses its root, then both "..",
  // and "other/a.md" is put under the root again.
  expect(resolveSessionWorkspacePath('id', path)).toBe(resolved)
})

it('people read paths from the chat folder on', () => {
  expect(sessionWorkspaceDisplayPath('id', 'sessions/id')).toBe('')
  expect(sessionWorkspaceDisplayPath('id', 'sessions/id/b/a.md')).toBe('b/a.md')
  expect(sessionWorkspaceDisplayPath('id', 'sessions/other/a.md')).toBe('sessions/other/a.md')
})
