import { expect, test } from 'vitest'
import { fileKindForPath, looksBinaryText, mimeTypeForPath } from './file-kinds'

test.each([
  ['docs/Readme.MD', 'markdown', 'text/markdown'],
  ['C:\\work\\shot.png', 'image', 'image/png'],
  ['photo.HEIC', 'binary', 'image/heic'],
  ['icon.svg', 'image', 'image/svg+xml'],
  ['song.OGA', 'audio', 'audio/ogg'],
  ['clip.mov', 'video', 'video/quicktime'],
  ['paper.pdf', 'pdf', 'application/pdf'],
  ['page.htm', 'html', 'text/html'],
  ['talk.ppt', 'presentation', 'application/vnd.ms-powerpoint'],
  ['deck.key', 'binary', 'application/vnd.apple.keynote'],
  ['backup.tar.gz', 'binary', 'application/gzip'],
  ['data.npz', 'binary', 'application/octet-stream'],
  ['build/Dockerfile', 'text', undefined],
  ['.env', 'text', undefined],
  ['log', 'text', undefined],
  ['README', 'unknown', undefined],
  ['notes.', 'unknown', undefined],
  ['x.constructor', 'unknown', undefined],
])('%s is shown as %s', (path, kind, mimeType) => {
  expect(fileKindForPath(path)).toBe(kind)
  expect(mimeTypeForPath(path)).toBe(mimeType)
})

test.each([
  ['nothing', '', false],
  ['a tenth of control characters', '\u0001'.repeat(10) + 'a'.repeat(90), false],
  ['more than a tenth', '\ufffd'.repeat(11) + 'a'.repeat(89), true],
  ['line breaks, tabs and colours', '\t\r\n\u001b[31m', false],
  ['one NUL in the sample', `${'a'.repeat(8191)}\0`, true],
  ['a NUL after the sample', `${'a'.repeat(8192)}\0`, false],
])('binary data among text: %s', (_, text, binary) => {
  expect(looksBinaryText(text)).toBe(binary)
})
