import { describe, expect, it } from 'vitest'
import { embeddedPictures, removeImageEmbeds, rewriteImageEmbedsAfterRename } from './image-embeds'

describe('embedded pictures', () => {
  const text = [
    'One ![a](img/Photo.png).',
    '![[photo.png|300]]',
    '![[photo.png]]',
    '![doc](photo.pdf)',
    '',
    '',
    'Far below.',
  ].join('\n\n')

  it('are found by their extension', () => {
    expect(embeddedPictures(text)).toEqual(['img/Photo.png', 'photo.png', 'photo.png'])
  })

  it('leave at most one blank line when they go, and other gaps as they were', () => {
    expect(removeImageEmbeds(text, 'notes/photo.png')).toBe(
      'One .\n\n![doc](photo.pdf)\n\n\n\n\n\nFar below.',
    )
  })

  it('take the new name of their file, in the folder that they name', () => {
    expect(rewriteImageEmbedsAfterRename(text, 'x/photo.png', 'x/trip.png')).toBe(
      text.replace('Photo.png', 'trip.png').replaceAll('[[photo.png', '[[trip.png'),
    )
    expect(rewriteImageEmbedsAfterRename(text, 'x/photo.png', 'y/photo.png')).toBe(text)
    const both = '![a](x/photo.png) ![[x/photo.png]]'
    const renamed = rewriteImageEmbedsAfterRename(both, 'x/photo.png', 'x/my trip (1) [2].png')
    expect(renamed).toBe('![a](x/my%20trip%20%281%29%20%5B2%5D.png) ![[x/my trip (1) %5B2%5D.png]]')
    expect(rewriteImageEmbedsAfterRename(renamed, 'x/my trip (1) [2].png', 'x/photo.png')).toBe(
      both,
    )
  })

  it.each([
    '![a](x/photo (1).png "On the way (by bus)")',
    '![a](<x/photo (1).png>)',
    '| ![[x/photo (1).png\\|300]] |',
    '![[x/photo (1).png|The [old] boat]]',
  ])('take the new name, or go, however they are written: %s', (text) => {
    const old = 'x/photo (1).png'
    expect(rewriteImageEmbedsAfterRename(text, old, 'x/trip.png')).toBe(
      text.replace('photo (1)', 'trip'),
    )
    expect(removeImageEmbeds(text, old)).not.toContain('!')
  })

  it('lead to a name with a percent sign also where their folder is written encoded', () => {
    const text = '![a](my%20trips/x.png) ![[C%23/x.png]]'
    const renamed = rewriteImageEmbedsAfterRename(text, 'x.png', '100%.png')
    expect(embeddedPictures(renamed)).toEqual(['my trips/100%.png', 'C#/100%.png'])
  })

  it('stay when they show another file of that name', () => {
    const shownFile = (src: string) => (src.startsWith('img/') ? 'img/Photo.png' : undefined)
    expect(removeImageEmbeds('![a](img/Photo.png) ![[photo.png]]', 'x/photo.png', shownFile)).toBe(
      '![a](img/Photo.png) ',
    )
    const renamed = rewriteImageEmbedsAfterRename(text, 'x/photo.png', 'x/trip.png', shownFile)
    expect(renamed).toContain('![a](img/Photo.png)')
    expect(renamed).toContain('![[trip.png]]')
  })

  it('from the web have nothing to do with a file of the same name', () => {
    const web =
      '![a](https://a.example/cat.png "Cat") ![b](<HTTP://a.example/cat.png>) ![[//a.example/cat.png]]'
    expect(embeddedPictures(web)).toEqual([])
    expect(removeImageEmbeds(`${web}![[cat.png]]`, 'cat.png')).toBe(web)
    expect(rewriteImageEmbedsAfterRename(web, 'cat.png', 'dog.png')).toBe(web)
  })
})
