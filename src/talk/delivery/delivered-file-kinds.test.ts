import { expect, test } from 'vitest'
import { deliveryIconKind, packFileKind } from './delivered-file-kinds'

test.each([
  ['a.avif', '', 'other', 'image'],
  ['a.svg', 'text/xml', 'image', 'image'],
  ['a.mp3', '', 'audio', 'audio'],
  ['a.mkv', '', 'video', 'other'],
  ['notes.md', 'text/plain', 'note', 'markdown'],
  ['page.HTM', 'text/plain', 'text', 'html'],
  ['plan', 'application/pdf', 'pdf', 'pdf'],
  ['scan.png', 'Application/PDF', 'pdf', 'image'],
  ['data.log', 'application/octet-stream', 'text', 'text'],
  ['.env', '', 'other', 'other'],
])('%s of type %j is marked as %s, and shows as %s in a pack', (path, mimeType, card, pack) => {
  expect([deliveryIconKind(path, mimeType), packFileKind({ path, mimeType })]).toEqual([card, pack])
})
