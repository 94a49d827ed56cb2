import { expect, it } from 'vitest'
import { harnessMirrorRoot, normalizeArtifactPath, sentImageKey } from './mirror-paths'

it.each([
  ['C:\\Users\\mei\\Workspace\\s1\\a b.md', 's1/a b.md'],
  ['/home/mei/workspace/old/workspace/report.md', 'report.md'],
  [' /notes.txt ', 'notes.txt'],
  ['/workspace/../../../passwords', null],
  ['a/./b', null],
  ['/workspace/', null],
])('the file %s of a computer is kept as %s', (path, kept) => {
  expect(normalizeArtifactPath(path)).toBe(kept)
})

it('no id leads out of the folder of the computers', () => {
  expect(harnessMirrorRoot('..', '../../vault')).toBe('remote-harness/_/.._.._vault')
  expect(sentImageKey('media/../..')).not.toContain('/')
  expect(sentImageKey('media/a b')).toBeNull()
})
