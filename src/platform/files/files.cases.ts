import { beforeEach, describe, expect, it } from 'vitest'
import type { DataFiles } from './files'

/** What every form of the data directory must do, whatever keeps the files. */
export function describeDataFiles(form: string, open: () => Promise<DataFiles>): void {
  describe(`data files in ${form}`, () => {
    let files: DataFiles

    beforeEach(async () => {
      files = await open()
    })

    const bytes = (...values: number[]) => new Uint8Array(values)
    const names = async (folder: string) => (await files.list(folder)).map((entry) => entry.name)

    it('keeps text and bytes, and replaces a file whole', async () => {
      await files.write('users/u1/a note 笔记.md', 'a longer first text')
      await files.write('users/u1/a note 笔记.md', '第二 😀')
      await files.write('marked.csv', '\ufeffa;b\r\n')
      await files.write('raw.bin', bytes(0, 255, 128, 10))

      expect(await files.readText('users/u1/a note 笔记.md')).toBe('第二 😀')
      expect(await files.readText('marked.csv')).toBe('\ufeffa;b\r\n')
      expect(await files.readTexts(['marked.csv'])).toEqual(['\ufeffa;b\r\n'])
      expect(await files.read('raw.bin')).toEqual(bytes(0, 255, 128, 10))
      expect(await files.stat('users/u1/a note 笔记.md')).toMatchObject({
        name: 'a note 笔记.md',
        isDirectory: false,
        size: 11,
      })
    })

    it('writes over what was seen, and over nothing else', async () => {
      if (!files.writeOver) return
      const first = await files.writeOver('a/b', bytes(1), undefined)
      expect(first).toEqual(await files.stat('a/b'))
      expect(await files.writeOver('a/b', bytes(2), undefined)).toBeNull()
      const second = await files.writeOver('a/b', bytes(3), first ?? undefined)
      expect(second?.mtimeMs).toBeGreaterThan(first?.mtimeMs ?? 0)
      expect(await files.writeOver('a/b', bytes(4), first ?? undefined)).toBeNull()
      expect(await files.read('a/b')).toEqual(bytes(3))
    })

    it('writes nothing over to where a file and a folder would have one name', async () => {
      const { writeOver } = files
      if (!writeOver) return
      const write = (path: string) => writeOver(path, bytes(1), undefined).catch(() => 'refused')
      await files.write('ideas', 'a file')
      await write('ideas/2026/plan.md')
      expect(await write('ideas/2026/plan.md')).toBe('refused')
      await files.removeFile('ideas')
      expect(await names('')).not.toContain('ideas')

      // As notes do that arrive together.
      const outcomes = await Promise.all(['both', 'both/2026/plan.md'].map(write))
      expect(outcomes.filter((outcome) => outcome === 'refused')).toHaveLength(1)
      expect((await names('')).filter((name) => name === 'both')).toHaveLength(1)
      const winner = outcomes[0] === 'refused' ? 'both/2026/plan.md' : 'both'
      expect(await files.read(winner)).toEqual(bytes(1))
    })

    it('does not see what the caller does with the bytes afterwards', async () => {
      const content = bytes(1, 2)
      const written = files.write('a', content)
      content[0] = 9
      await written
      expect(await files.read('a')).toEqual(bytes(1, 2))
    })

    it('lists a folder by name, with sizes and folders, but not what lies deeper', async () => {
      await files.write('v/b.md', 'four')
      await files.write('v/a/deep/c.md', 'c')
      await files.write('v-other/x.md', 'x')
      await files.makeFolder('v/empty')
      await files.makeFolder('v/empty')

      const entries = await files.list('v')
      expect(entries.map(({ name, isDirectory, size }) => [name, isDirectory, size])).toEqual([
        ['a', true, 0],
        ['b.md', false, 4],
        ['empty', true, 0],
      ])
      expect(await files.list('v/empty')).toEqual([])
      expect(await names('')).toEqual(expect.arrayContaining(['v', 'v-other']))
      expect((await files.stat('')).isDirectory).toBe(true)
    })

    it('gives a rewritten file a later time, even within one millisecond', async () => {
      const times: number[] = []
      for (const text of ['one', 'two', 'six']) {
        await files.write('a.md', text)
        times.push((await files.stat('a.md')).mtimeMs)
      }
      await files.append('a.md', bytes(1))
      times.push((await files.stat('a.md')).mtimeMs)
      expect(new Set(times).size).toBe(4)
      expect(times).toEqual([...times].sort((a, b) => a - b))
    })

    it('appends, creating the file, and hands large files over in pieces', async () => {
      const mebibyte = 1024 * 1024
      const large = new Uint8Array(mebibyte + 3).fill(7)
      await files.append('logs/day.jsonl', bytes(1, 2))
      await files.append('logs/day.jsonl', large)
      await files.append('logs/day.jsonl', bytes(3))

      const sizes: number[] = []
      let last = -1
      await files.readChunks('logs/day.jsonl', mebibyte, async (chunk) => {
        await Promise.resolve()
        sizes.push(chunk.length)
        last = chunk.at(-1) ?? -1
      })
      expect(sizes.reduce((sum, size) => sum + size, 0)).toBe(mebibyte + 6)
      expect(sizes.length).toBeGreaterThan(1)
      expect(last).toBe(3)
      expect((await files.stat('logs/day.jsonl')).size).toBe(mebibyte + 6)
    })

    it('reads an empty file without a piece, and stops at the first piece that fails', async () => {
      await files.write('empty', '')
      await files.readChunks('empty', 4, () => expect.unreachable())
      expect(await files.readText('empty')).toBe('')

      await files.write('twelve', 'abcdefghijkl')
      let calls = 0
      const reading = files.readChunks('twelve', 3, () => {
        calls += 1
        if (calls === 2) throw new Error('enough')
      })
      await expect(reading).rejects.toThrow('enough')
      expect(calls).toBe(2)
    })

    it('reads many texts in their order, and passes over what is no file', async () => {
      await files.write('a.md', '一')
      await files.write('f/b.md', 'two')
      const texts = await files.readTexts(['f/b.md', 'gone.md', 'f', 'a.md'])
      expect(texts).toEqual(['two', null, null, '一'])
      expect(await files.readTexts([])).toEqual([])
    })

    it('moves a file onto another, which takes a later time than the replaced one had', async () => {
      await files.write('staged', 'new')
      await files.write('notes/a.md', 'old')
      const before = await files.stat('notes/a.md')
      await files.rename('staged', 'notes/a.md')

      expect(await files.readText('notes/a.md')).toBe('new')
      expect((await files.stat('notes/a.md')).mtimeMs).not.toBe(before.mtimeMs)
      await expect(files.stat('staged')).rejects.toMatchObject({ code: 'ENOENT' })
    })

    it.each(['rename', 'copy'] as const)('%s takes a folder with all below it', async (how) => {
      await files.write('old/a.md', 'a')
      await files.write('old/b/c.md', 'c')
      await files.makeFolder('old/empty')
      await files.write('old-sibling.md', 's')
      await files[how]('old', 'users/u1/new')

      expect(await names('users/u1/new')).toEqual(['a.md', 'b', 'empty'])
      expect(await files.readText('users/u1/new/b/c.md')).toBe('c')
      expect(await files.readText('old-sibling.md')).toBe('s')
      expect((await names('')).includes('old')).toBe(how === 'copy')
    })

    it('copies a file so that the two live on apart', async () => {
      await files.write('a', 'first')
      await files.write('b', 'in the way')
      await files.copy('a', 'b')
      await files.write('a', 'second')
      expect(await files.readText('b')).toBe('first')
    })

    it('removes files and folders, and never one for the other', async () => {
      await files.write('f/a.md', 'a')
      await files.write('f/b.md', 'b')
      await expect(files.removeFile('f')).rejects.toThrow()
      await expect(files.removeFolder('f/a.md', true)).rejects.toThrow()
      await expect(files.removeFolder('f', false)).rejects.toThrow()
      expect(await names('f')).toEqual(['a.md', 'b.md'])

      await files.removeFile('f/a.md')
      expect(await names('f')).toEqual(['b.md'])
      await files.removeFolder('f', true)
      await expect(files.read('f/b.md')).rejects.toMatchObject({ code: 'ENOENT' })
    })

    it.each<[string, (files: DataFiles) => Promise<unknown>]>([
      ['list', (files) => files.list('gone')],
      ['stat', (files) => files.stat('gone')],
      ['read', (files) => files.read('gone')],
      ['readText', (files) => files.readText('gone')],
      ['readChunks', (files) => files.readChunks('gone', 4, () => undefined)],
      ['removeFile', (files) => files.removeFile('gone')],
      ['removeFolder', (files) => files.removeFolder('gone', true)],
      ['rename', (files) => files.rename('gone', 'b')],
      ['copy', (files) => files.copy('gone', 'b')],
    ])('%s says that a path is missing', async (_, work) => {
      await expect(work(files)).rejects.toMatchObject({
        code: 'ENOENT',
        message: expect.stringContaining('no such file or directory'),
      })
    })

    it.each<[string, (files: DataFiles) => Promise<unknown>]>([
      ['a file over a folder', (files) => files.write('folder', 'x')],
      ['a file below a file', (files) => files.write('file/x', 'x')],
      ['a folder over a file', (files) => files.makeFolder('file')],
      ['a file moved onto a folder', (files) => files.rename('file', 'folder')],
      ['a folder moved onto a folder', (files) => files.rename('other', 'folder')],
      ['a folder moved into itself', (files) => files.rename('folder', 'folder/in')],
      ['a path outside', (files) => files.write('folder/../../x', 'x')],
    ])('refuses %s and leaves everything as it was', async (_, work) => {
      await files.write('file', 'text')
      await files.write('folder/a.md', 'a')
      await files.write('other/b.md', 'b')
      await expect(work(files)).rejects.toThrow()

      expect(await names('')).toEqual(expect.arrayContaining(['file', 'folder', 'other']))
      expect(await names('folder')).toEqual(['a.md'])
      expect(await names('other')).toEqual(['b.md'])
      expect(await files.readText('file')).toBe('text')
    })
  })
}
