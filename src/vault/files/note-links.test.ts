import { describe, expect, it } from 'vitest'
import {
  linkTargetCandidates,
  listOutgoingLinks,
  rewriteMovedNoteLinks,
  rewriteWikilinksToRenamedNote,
  toLinkAddress,
} from './note-links'

const existing =
  (...paths: string[]) =>
  (path: string) =>
    paths.includes(path)

it.each([
  ['notes', 'Other', ['notes/Other', 'Other', 'notes/Other.md', 'Other.md']],
  ['notes', '/top/x.png', ['top/x.png', 'top/x.png.md']],
  ['notes', '../a.md', ['a.md']],
  ['', '../a.md', []],
  ['', 'a%20b.png', ['a%20b.png', 'a b.png', 'a%20b.png.md', 'a b.png.md']],
  ['notes', 'https://example.com/a.md', []],
  ['notes', 'mailto:a@b.c', []],
])('in %j the link %s may mean %j', (folder, target, candidates) => {
  expect(linkTargetCandidates(folder, target)).toEqual(candidates)
})

it('lists the files that a note links to, itself left out', () => {
  const text =
    'See [b](b.md "B"), ![p](img/p.png), [[Other#Part|there]], [[a]], [gone](gone.md), [web](https://x.y)'
  const exists = existing('notes/a.md', 'notes/b.md', 'notes/img/p.png', 'Other.md')
  expect(listOutgoingLinks('notes/a.md', text, exists)).toEqual([
    'Other.md',
    'notes/b.md',
    'notes/img/p.png',
  ])
})

describe('links after a move', () => {
  it('of the note itself lead to the same files from its new folder', () => {
    const moves = new Map([
      ['img/p.png', 'img/p.png'],
      ['Other.md', 'Other.md'],
      ['sub/c.md', 'b/sub/c.md'],
    ])
    const text = '![p](img/p.png "P") [[Other]] [[sub/c#Part|C]] ![[img/p.png]] [x](gone.md)'
    const exists = existing(...moves.keys())
    expect(rewriteMovedNoteLinks(text, '', 'b', moves, exists)).toEqual({
      content: '![p](../img/p.png "P") [[Other]] [[sub/c#Part|C]] ![[../img/p.png]] [x](gone.md)',
      count: 2,
    })
  })

  it('follow however they are written', () => {
    const moves = new Map([['a (1) b.md', 'c/a (1) b.md']])
    const text = '[a](<a (1) b.md> "A (b)") ![a]( a%20(1)%20b.md (B) ) | [[./a (1) b\\|a]] |'
    const moved = 'c/a%20%281%29%20b.md'
    expect(rewriteMovedNoteLinks(text, '', '', moves).content).toBe(
      `[a](<${moved}> "A (b)") ![a]( ${moved} (B) ) | [[c/a (1) b\\|a]] |`,
    )
  })

  it('keep the way in which markdown writes blanks', () => {
    const moves = new Map([['img/my p.png', 'img/my p.png']])
    const text = '![p](img/my%20p.png) ![[img/my p.png]]'
    const exists = existing(...moves.keys())
    expect(rewriteMovedNoteLinks(text, '', '', moves, exists)).toEqual({ content: text, count: 0 })
    expect(rewriteMovedNoteLinks(text, '', 'b', moves, exists).content).toBe(
      '![p](../img/my%20p.png) ![[../img/my p.png]]',
    )
  })

  it('of other notes follow the moved files, known or not to exist any more', () => {
    const moves = new Map([['old/a.md', 'new/a.md']])
    const text = '[a](a.md) [[old/a]] [[a]]'
    expect(rewriteMovedNoteLinks(text, 'old', 'old', moves)).toEqual({
      content: '[a](../new/a.md) [[../new/a]] [[a]]',
      count: 2,
    })
    const exists = existing('a.md')
    expect(rewriteMovedNoteLinks('[a](a.md)', '', '', moves, exists).count).toBe(0)
  })

  it('keep the heading to which they lead', () => {
    const moves = new Map([['old/a.md', 'new/a.md']])
    const text = '[a](old/a.md#Top "A") [here](#Top) [[old/a#Top|a]]'
    expect(rewriteMovedNoteLinks(text, '', '', moves).content).toBe(
      '[a](new/a.md#Top "A") [here](#Top) [[new/a#Top|a]]',
    )
  })
})

it('does not hold up the page over links that are never closed', () => {
  const before = process.cpuUsage()
  expect(listOutgoingLinks('a.md', '![a]('.repeat(2000), () => true)).toEqual([])
  expect(process.cpuUsage(before).user / 1000).toBeLessThan(1000)
})

it('renames a note in the links of others, each in its own manner', () => {
  const renamed = {
    oldBaseLower: 'note',
    oldPathLower: 'a/note.md',
    oldPathNoExtLower: 'a/note',
    newBase: 'Other',
    newPath: 'b/Other.md',
    referrerDir: 'c',
  }
  const text =
    '[[Note]] [[note.md#Part|here]] ![[a/Note]] [[../a/note.md#]] [[Notes]] [a](a/Note.md)'
  expect(rewriteWikilinksToRenamedNote(text, renamed)).toEqual({
    content:
      '[[Other]] [[Other.md#Part|here]] ![[../b/Other]] [[../b/Other#]] [[Notes]] [a](a/Note.md)',
    count: 4,
  })
})

it.each([
  ['50% off (1).png', '50%25%20off%20%281%29.png'],
  ['50% #2.png', '50%25%20%232.png'],
  ['C#.md', 'C%23.md'],
  ['you | me.md', 'you%20%7C%20me.md'],
  ['100%.png', '100%.png'],
  ['5%25.png', '5%2525.png'],
])('writes the file %s as the address %s, which leads there', (name, address) => {
  expect(toLinkAddress(name)).toBe(address)
  expect(linkTargetCandidates('', address)).toContain(name)
})

it('takes no part of the name of an embedded picture for a note', () => {
  const text = '![[a/Plan #2.png|300]]'
  const plan = { oldBaseLower: 'plan', oldPathLower: 'a/plan.md', oldPathNoExtLower: 'a/plan' }
  const renamed = { ...plan, newBase: 'Trip', newPath: 'a/Trip.md', referrerDir: '' }
  expect(rewriteWikilinksToRenamedNote(text, renamed).content).toBe(text)
  expect(listOutgoingLinks('x.md', text, existing('a/Plan.md', 'a/Plan #2.png'))).toEqual([
    'a/Plan #2.png',
  ])
  const moves = new Map([['a/Plan #2.png', 'b/Plan #2.png']])
  expect(rewriteMovedNoteLinks(text, '', '', moves).content).toBe('![[b/Plan %232.png|300]]')
})

it('writes names whose signs have a meaning in links so that they lead there, and again away', () => {
  const text = '[[Plan#Goals|ours]] [[a/Plan]]'
  const names = { oldBaseLower: 'plan', oldPathLower: 'a/plan.md', oldPathNoExtLower: 'a/plan' }
  const odd = { newBase: 'C# [1|2] 5%25', newPath: 'a/C# [1|2] 5%25.md', referrerDir: '' }
  const { content } = rewriteWikilinksToRenamedNote(text, { ...names, ...odd })
  const written = 'C%23 %5B1%7C2%5D 5%2525'
  expect(content).toBe(`[[${written}#Goals|ours]] [[a/${written}]]`)
  expect(linkTargetCandidates('a', written)).toContain('a/C# [1|2] 5%25.md')

  const back = {
    oldBaseLower: 'c# [1|2] 5%25',
    oldPathLower: 'a/c# [1|2] 5%25.md',
    oldPathNoExtLower: 'a/c# [1|2] 5%25',
    newBase: 'Plan',
    newPath: 'a/Plan.md',
    referrerDir: '',
  }
  expect(rewriteWikilinksToRenamedNote(content, back).content).toBe(text)
})
