import { beforeEach, expect, test, vi } from 'vitest'
import { userEvent } from 'vitest/browser'
import { render, renderHook } from 'vitest-browser-react'
import { TOO_MANY_IMAGES } from '@/api/chat/image-limit'
import type { MobileClient } from '@/client/mobile-client'
import { I18nProvider } from '@/foundation/i18n/I18nProvider'
import type { ModelEntry } from '@/foundation/models/model-entries'
import { recordModelPick } from '@/foundation/models/model-pick-memory'
import { Listeners } from '@/foundation/state/listeners'
import { useStore } from '@/foundation/state/store'
import { type Composer, useComposer } from './use-composer'
import type { ModelChat } from './use-model-choice'

const thinker: ModelEntry = {
  name: 'online:thinker',
  multiplier: 2,
  capabilities: {
    supportsReasoning: true,
    reasoningEfforts: ['low', 'high'],
    defaultReasoningEffort: 'low',
  },
}
const blind: ModelEntry = { name: 'online:blind', multiplier: 1, supportsVision: false }

const NEW_CHAT: ModelChat = { canChooseModel: true, readMessages: () => [] }
const chatWith = (modelId: string, change: Partial<ModelChat> = {}): ModelChat => ({
  ...NEW_CHAT,
  id: 'chat',
  cloudChat: true,
  modelId,
  ...change,
})

async function compose(chat = NEW_CHAT, models = [thinker, blind]) {
  const account = new Listeners<unknown>()
  let maxImages = 4
  const client = {
    onAuthStateChanged: account.add,
    getAvailableModels: () => models,
    getChatMaxImages: () => maxImages,
    setChatMaxImages: (max: number) => {
      maxImages = max
    },
  } as Partial<MobileClient> as MobileClient
  const hook = await renderHook((chat: ModelChat = NEW_CHAT) => useComposer(client, chat), {
    initialProps: chat,
    wrapper: ({ children }) => (
      <I18nProvider initialLocale={{ preference: 'en', resolved: 'en' }}>{children}</I18nProvider>
    ),
  })
  const offer = (newModels: ModelEntry[]) => {
    models = newModels
    return hook.act(() => account.notify({}))
  }
  return {
    get composer() {
      return hook.result.current
    },
    state: () => hook.result.current.store.get(),
    open: (chat: ModelChat) => hook.rerender(chat),
    offer,
  }
}

const photos = (count: number) =>
  Array.from({ length: count }, (_, index) => new File([`${index}`], `${index}.heic`))

beforeEach(() => {
  localStorage.clear()
  vi.spyOn(window, 'alert').mockImplementation(() => {})
})

test('a picked model goes with the message, with the effort that it offers', async () => {
  const { composer, state } = await compose()
  expect(composer.modelForSend()).toEqual({ modelId: 'auto' })
  composer.store.set({ opened: 'models' })
  composer.pickModel(thinker.name)
  expect(composer.modelForSend()).toEqual({ modelId: thinker.name, reasoningEffort: 'low' })
  // How hard it is to think can still be said.
  expect(state().opened).toBe('models')
  composer.pickEffort('high')
  expect(composer.modelForSend()).toEqual({ modelId: thinker.name, reasoningEffort: 'high' })
  expect(state().opened).toBeNull()
})

test('each chat has its model, and some let nobody choose', async () => {
  const view = await compose(chatWith(thinker.name))
  expect(view.state().modelId).toBe(thinker.name)
  await view.open(chatWith(blind.name, { id: 'other' }))
  expect(view.state().modelId).toBe(blind.name)
  await view.open(chatWith(thinker.name, { canChooseModel: false }))
  expect(view.state().modelId).toBe('auto')
  expect(view.composer.modelForSend(thinker.name)).toEqual({})
})

test("what the composer shows is asked for, also where a chat's own model is not to be had", async () => {
  const routedElsewhere = () => [
    { id: 'r', role: 'assistant' as const, content: 'Hi', createdAt: '', modelId: 'blind' },
  ]
  const view = await compose(chatWith(thinker.name, { readMessages: routedElsewhere }))
  expect(view.composer.modelForSend()).toEqual({ modelId: 'auto' })
  await view.open(chatWith(thinker.name, { id: 'other' }))
  expect(view.composer.modelForSend()).toMatchObject({ modelId: thinker.name })
  await view.offer([blind])
  expect(view.state().modelId).toBe('auto')
  expect(view.composer.modelForSend()).toEqual({ modelId: 'auto' })
})

test('a new chat begins with the remembered model, whatever the last chat used', async () => {
  for (let pick = 0; pick < 3; pick++) recordModelPick(thinker.name)
  const view = await compose()
  expect(view.state().modelId).toBe(thinker.name)
  view.composer.pickModel(blind.name)
  await view.open(chatWith('auto'))
  expect(view.state().modelId).toBe('auto')
  await view.open(NEW_CHAT)
  expect(view.state().modelId).toBe(thinker.name)
})

test('a pick survives a new list of models as long as it is in it', async () => {
  const view = await compose()
  view.composer.pickModel(thinker.name)
  await view.offer([thinker])
  expect(view.state().modelId).toBe(thinker.name)
  await view.offer([blind])
  expect(view.state().modelId).toBe('auto')
})

test('a model that cannot see refuses images', async () => {
  const { composer } = await compose()
  expect(composer.checkVisionSupport()).toBe(true)
  expect(composer.checkVisionSupport(blind.name)).toBe(false)
  expect(window.alert).toHaveBeenCalledWith('当前模型不支持图片，请切换模型后重试')
})

test('photos are taken as far as there is room', async () => {
  const { composer, state } = await compose()
  await composer.attachImages(photos(3))
  expect(state()).toMatchObject({ mode: 'edit', preparing: 0, toast: null })
  // While the first are still being read, their places are taken.
  const more = composer.attachImages(photos(3))
  expect(state().toast).toBe('Up to 4 images per message; 2 not added.')
  expect(composer.hasImageRoom()).toBe(false)
  await more
  expect(state().images.map(({ fileName }) => fileName)).toEqual([
    '0.heic',
    '1.heic',
    '2.heic',
    '0.heic',
  ])
  composer.removeImage(1)
  expect(composer.hasImageRoom()).toBe(true)
})

test('files that are no images are refused', async () => {
  const { composer, state } = await compose()
  await composer.attachImages([new File(['x'], 'notes.txt')])
  expect(window.alert).toHaveBeenCalledWith('Only image files can be attached for now.')
  expect(state()).toMatchObject({ mode: 'idle', images: [] })
})

test('the server may allow fewer images than the app thought', async () => {
  const { composer, state } = await compose()
  const refusal = Object.assign(new Error('no'), { code: TOO_MANY_IMAGES, maxImages: 2 })
  expect(composer.handleTooManyImagesError(refusal)).toBe(true)
  expect(state().toast).toContain('Up to 2 images')
  await composer.attachImages(photos(3))
  expect(state().images).toHaveLength(2)
  expect(composer.handleTooManyImagesError(new Error('offline'))).toBe(false)
})

function Field({ composer: { store, inputRef } }: { composer: Composer }) {
  const { mode, draft } = useStore(store, (state) => state)
  if (mode === 'idle') return null
  return (
    <textarea
      ref={inputRef}
      value={draft}
      onChange={({ target }) => store.set({ draft: target.value })}
    />
  )
}

test('who opens the draft again writes on at its end', async () => {
  const { composer, state } = await compose()
  composer.store.set({ draft: 'half a' })
  await render(<Field composer={composer} />)
  composer.openEdit()
  await userEvent.keyboard(' thought')
  expect(state().draft).toBe('half a thought')
})
