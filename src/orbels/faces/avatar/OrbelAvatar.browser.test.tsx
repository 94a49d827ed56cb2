import { expect, test } from 'vitest'
import { render } from 'vitest-browser-react'
import { type AvatarState, createEmptyAvatarState } from '@/api/media/avatar-state'
import { ClientProvider } from '@/client/ClientProvider'
import type { MobileClient } from '@/client/mobile-client'
import type { FigureMood } from '../figure/figure-mood'
import { OrbelAvatar, type OrbelAvatarSource } from './OrbelAvatar'
import { AvatarMarkById } from './OrbelAvatarMark'
import { portraitImageUrl } from './portrait-pictures'

const PICTURE = portraitImageUrl('jun')
const FIGURE = 'fig1-arch-green-none-tall-o-antenna'

const withPicture = (ref: string): OrbelAvatarSource => ({
  avatarId: 'kai',
  avatar: { ...createEmptyAvatarState(), ref },
})

/** `answers` holds back what the client says to each ref until the test gives it. */
async function show(orbel: OrbelAvatarSource) {
  const answers = new Map<string | null, (url: string | null) => void>()
  const resolveAvatarUrl = ({ ref }: AvatarState) =>
    new Promise<string | null>((resolve) => answers.set(ref, resolve))
  const client = { resolveAvatarUrl } as unknown as MobileClient
  const draw = (shown: OrbelAvatarSource) => (
    <ClientProvider client={client}>
      <OrbelAvatar orbel={shown} title="Lin" />
    </ClientProvider>
  )
  const { container, rerender } = await render(draw(orbel))
  const image = () => container.querySelector('img')
  return {
    image,
    picture: () => image()?.getAttribute('src'),
    answer: (ref: string, url: string | null) => answers.get(ref)?.(url),
    change: (next: OrbelAvatarSource) => rerender(draw(next)),
  }
}

test('the portrait stands in until the uploaded picture is there', async () => {
  const avatar = await show(withPicture('one'))
  expect(avatar.picture()).toBe(portraitImageUrl('kai'))
  avatar.answer('one', PICTURE)
  await expect.poll(() => avatar.picture()).toBe(PICTURE)
})

test('a picture that cannot be loaded gives way to the portrait', async () => {
  const avatar = await show(withPicture('two'))
  avatar.answer('two', PICTURE)
  await expect.poll(() => avatar.picture()).toBe(PICTURE)
  avatar.image()?.dispatchEvent(new Event('error'))
  await expect.poll(() => avatar.picture()).toBe(portraitImageUrl('kai'))
})

test('the answer for a picture that was replaced is dropped', async () => {
  const avatar = await show(withPicture('old'))
  await avatar.change(withPicture('new'))
  avatar.answer('old', portraitImageUrl('mira'))
  avatar.answer('new', PICTURE)
  await expect.poll(() => avatar.picture()).toBe(PICTURE)
})

test.each<[string, OrbelAvatarSource['memoryActivity'], FigureMood | undefined, FigureMood]>([
  ['sleeps while its memory is merged', 'nap', undefined, 'sleep'],
  ['shows what its chat says before that', 'nap', 'work', 'work'],
  ['is at rest otherwise', null, undefined, 'idle'],
])('a figure %s', async (_, memoryActivity, state, expected) => {
  const client = {} as MobileClient
  const { container } = await render(
    <ClientProvider client={client}>
      <OrbelAvatar
        orbel={{ avatarId: FIGURE, memoryActivity }}
        presence={state && { state, scene: 'none' }}
      />
      <AvatarMarkById avatarId={FIGURE} presence={{ state: expected, scene: 'none' }} />
    </ClientProvider>,
  )
  const [drawn, wanted] = [...container.querySelectorAll('svg')]
  expect(drawn?.innerHTML).toBe(wanted?.innerHTML)
})
