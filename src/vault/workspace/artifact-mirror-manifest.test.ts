import { expect, it } from 'vitest'
import type { TurnArtifact } from '@/foundation/records/chat-records'
import {
  diffArtifactMirror,
  emptyMirrorManifest,
  isMirrorManifest,
  mirrorManifestFromItems,
  toMirrorItem,
  toWorkspaceRelativePath,
  upsertManifestEntry,
  upsertMirrorItem,
  workspaceFileName,
} from './artifact-mirror-manifest'

const file = (id: string, path: string, updatedAt = 'day 1'): TurnArtifact => ({
  id,
  path,
  updatedAt,
  bytes: 1,
  mimeType: 'text/markdown',
  source: 'file',
  ref: `ref:${id}`,
  createdAt: 'day 0',
})

it.each([
  ['/workspace/site/index.html', 'site/index.html', 'index.html'],
  ['workspace/reports/q3.pdf', 'reports/q3.pdf', 'q3.pdf'],
  ['\\a\\b.txt', 'a/b.txt', 'b.txt'],
  ['workspaces/a', 'workspaces/a', 'a'],
  ['/workspace/', null, '/workspace/'],
  ['workspace', null, 'workspace'],
  ['/workspace/a/../../b', null, 'b'],
])('%s lies at %s in the chat folder and is called %s', (path, relative, name) => {
  expect(toWorkspaceRelativePath(path)).toBe(relative)
  expect(workspaceFileName(path)).toBe(name)
})

it('finds what is new, changed, moved or gone', () => {
  const kept = file('kept', '/workspace/kept.md')
  const changed = file('changed', '/workspace/changed.md')
  const moved = file('moved', '/workspace/moved.md')
  const gone = file('gone', '/workspace/gone.md')
  const failed = toMirrorItem(file('failed', '/workspace/failed.md'), { downloadState: 'error' })
  const copied = [kept, changed, moved, gone].map((artifact) =>
    toMirrorItem(artifact, { downloadState: 'ready' }),
  )
  const listed = [
    kept,
    { ...changed, updatedAt: 'day 2' },
    { ...moved, path: '/workspace/b/moved.md' },
    file('failed', '/workspace/failed.md'),
    file('new', '/workspace/new.md'),
  ]
  const diff = diffArtifactMirror(listed, mirrorManifestFromItems([...copied, failed]))
  expect(diff.unchanged).toEqual([kept])
  expect(diff.downloads.map(({ id }) => id)).toEqual(['changed', 'moved', 'failed', 'new'])
  expect(diff.deletes.map(({ path }) => path)).toEqual([
    '/workspace/moved.md',
    '/workspace/gone.md',
  ])
})

it('has one place for each id and each path, sorted by path', () => {
  const [a, b] = [file('1', 'a.md'), file('2', 'b.md')]
  const manifest = [b, a, file('1', 'c.md'), file('3', 'b.md')].reduce(
    (known, artifact) => upsertManifestEntry(known, artifact),
    emptyMirrorManifest(),
  )
  expect(manifest.artifacts.map(({ id, path }) => [id, path])).toEqual([
    ['3', 'b.md'],
    ['1', 'c.md'],
  ])
  const items = [toMirrorItem(a), toMirrorItem(b)]
  expect(upsertMirrorItem(items, toMirrorItem(file('2', 'a.md'))).map(({ id }) => id)).toEqual([
    '2',
  ])
})

it.each([
  [{ version: 1, artifacts: [] }, true],
  [{ version: 2, artifacts: [] }, false],
  [{ version: 1, files: [] }, false],
  [null, false],
])('takes %j for a manifest: %s', (value, isManifest) => {
  expect(isMirrorManifest(value)).toBe(isManifest)
})
