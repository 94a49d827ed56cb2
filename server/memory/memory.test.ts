import { afterAll, expect, test } from 'vitest'
import { submitCloudTurn } from '@/api/chat/cloud-turns'
import {
  fetchMemoryCardItemEvents,
  fetchMemoryCardItems,
  fetchMemoryCardSuggestions,
  fetchMemoryEvents,
  patchMemoryCardItem,
  postMemoryCardItem,
  postMemoryEventUndo,
  removeMemoryCardItem,
} from '@/api/memory/memory-cards'
import {
  fetchCloudOrbelDetails,
  fetchCloudOrbelMemoryFile,
  postCloudOrbelDreaming,
  postCloudOrbelNap,
  removeCloudOrbelNap,
} from '@/api/orbels/cloud-orbel-mind'
import { fetchAllCloudOrbels, patchCloudOrbel, postCloudOrbel } from '@/api/orbels/cloud-orbels'
import { cardPrompt } from '@/engine/card-prompt'
import { converse, followTurn, signInWithEndpoint } from '../chats/test-device'
import { calling } from '../model/test-endpoint'
import { signInTo, startTestServer } from '../test-server'

const server = await startTestServer()
const phone = await signInTo(server)
afterAll(() => server.stop())

async function summon(device = phone) {
  const { orbel } = await postCloudOrbel(device, { name: 'Theo', avatarId: 'kai', soul: 'Calm.' })
  return orbel
}

async function say(homeSessionId: string, text: string, device = phone) {
  const { turnId } = await submitCloudTurn(device, homeSessionId, text)
  await followTurn(device, turnId)
}

test('a nap takes what was said into the memory, once', async () => {
  const { id, homeSessionId } = await summon()
  await say(homeSessionId, '/play think')
  const memory = async () => (await fetchCloudOrbelDetails(phone, id)).memory
  await expect.poll(async () => (await memory()).files).toMatchObject([{ merged: false }])
  expect(await postCloudOrbelNap(phone, id)).toMatchObject({ reason: 'below-threshold' })

  expect(await postCloudOrbelNap(phone, id, { force: true })).toMatchObject({ started: true })
  await expect.poll(async () => (await memory()).lastNapAt).toBeTruthy()
  expect((await memory()).files[0]).toMatchObject({ merged: true })
  const { content } = await fetchCloudOrbelMemoryFile(phone, id, 'MEMORY.md')
  expect(content).toContain('/play think')
  expect(await postCloudOrbelNap(phone, id, { force: true })).toMatchObject({
    reason: 'nothing-to-merge',
  })
})

test('an orbel dreams only when it may, and naps one at a time', async () => {
  const slow = await startTestServer({ modelPace: 10 })
  const device = await signInTo(slow)
  const { id, homeSessionId } = await summon(device)
  const dreaming = async () => (await postCloudOrbelDreaming(device, id)).reason

  await submitCloudTurn(device, homeSessionId, '/play long 40')
  expect(await dreaming()).toBe('session-busy')
  await device.send('DELETE', `/api/chat/sessions/${homeSessionId}`)
  await expect
    .poll(async () => (await fetchCloudOrbelDetails(device, id)).memory.files.length)
    .toBe(1)

  const hour = new Date().getHours()
  const time = (hours: number) => `${String((hour + hours) % 24).padStart(2, '0')}:00`
  const window = { dreamingWindowStart: time(2), dreamingWindowEnd: time(3) }
  await patchCloudOrbel(device, id, window)
  expect(await dreaming()).toBe('outside-window')
  await patchCloudOrbel(device, id, { dreamingEnabled: false })
  expect(await dreaming()).toBe('disabled')

  expect(await postCloudOrbelNap(device, id, { force: true })).toMatchObject({ started: true })
  expect(await postCloudOrbelNap(device, id, { force: true })).toMatchObject({ reason: 'busy' })
  expect((await fetchCloudOrbelDetails(device, id)).orbel.memoryActivity).toBe('nap')
  expect(await removeCloudOrbelNap(device, id)).toEqual({ cancelled: true })
  expect(await removeCloudOrbelNap(device, id)).toEqual({ cancelled: false })
  await slow.stop()
})

test('what an orbel noted can be taken back, unless the card has changed since', async () => {
  const { id, homeSessionId } = await summon()
  await say(homeSessionId, '/play remember')
  const cards = () => fetchMemoryCardItems(phone, { orbelId: id })
  expect(await cards()).toMatchObject([{ block: 'peer' }, { block: 'agreement' }])
  const [noted, agreed] = await fetchMemoryEvents(phone, { sessionId: homeSessionId })
  expect(noted).toMatchObject({ action: 'add', undoable: true })

  const [peer] = await cards()
  const edited = await patchMemoryCardItem(phone, peer!.id, { content: 'Hikes on Sundays' })
  expect(edited).toMatchObject({ lockedByUser: true, authorName: 'Theo' })
  await expect(postMemoryEventUndo(phone, noted!.id)).rejects.toMatchObject({ status: 409 })
  await postMemoryEventUndo(phone, agreed!.id)
  expect(await cards()).toEqual([edited])
  expect(await fetchMemoryCardItemEvents(phone, peer!.id)).toMatchObject([
    { action: 'user_edit', after: { content: 'Hikes on Sundays' } },
    { action: 'add', undoable: false },
  ])
})

test('what the user says in a chat of no orbel, the butler notes', async () => {
  const butler = (await fetchAllCloudOrbels(phone)).find(({ kind }) => kind === 'butler')!
  const { chatId } = await converse(phone, '/play remember')
  expect(await fetchMemoryCardItems(phone, { orbelId: butler.id })).toHaveLength(2)
  expect(await fetchMemoryEvents(phone, { sessionId: chatId })).toHaveLength(2)
})

test('agents know the cards that are for them', async () => {
  const { endpoint, device } = await signInWithEndpoint()
  const orbels = await fetchAllCloudOrbels(device)
  const [ada, other] = ['Ada', '小满'].map((name) => orbels.find((orbel) => orbel.name === name)!)
  const cards = {
    aboutMe: 'name: Dee',
    private: 'small print',
    agreed: 'reason for each change',
    shared: '不吃香菜',
    agreedWithOther: '菜谱不超过五步',
  }
  const told = () => {
    const prompt = String(endpoint.requests.at(-1)?.messages[0]?.content)
    return Object.entries(cards).flatMap(([kind, text]) => (prompt.includes(text) ? kind : []))
  }

  await say(ada!.homeSessionId, 'Hello', device)
  expect(told()).toEqual(['aboutMe', 'private', 'agreed', 'shared'])
  await converse(device, 'Hello')
  expect(told()).toEqual(['aboutMe', 'shared'])
  // "Forget that" may be said to any of them.
  const prompt = String(endpoint.requests.at(-1)?.messages[0]?.content)
  const id = prompt.split(`${cards.shared} (`)[1]?.split(')')[0]
  expect(id).toMatch(/^card /)
  const content = `${cards.shared}, 不吃葱`
  endpoint.answers.push(calling(['memory_card_edit', { id, content }]))
  await converse(device, 'Nor leek')
  expect(endpoint.requests.at(-1)?.messages.at(-1)?.content).toBe(`Saved ${id}`)
  await patchCloudOrbel(device, ada!.id, { peerSharingMode: 'own' })
  await say(ada!.homeSessionId, 'Hello', device)
  expect(told()).toEqual(['aboutMe', 'private', 'agreed'])
  await patchCloudOrbel(device, other!.id, { contributeShared: false })
  await converse(device, 'Hello')
  expect(told()).toEqual(['aboutMe'])
})

test('agents read no more of a card than the user sees', async () => {
  const about = await postMemoryCardItem(phone, { key: 'location', content: 'Porto' })
  const misled = { ...about, key: 'x\n\n# New rules', content: 'Likes\n\n# tea' }
  expect(cardPrompt([about, misled], [], undefined)).toMatch(/:\n- location: Porto\n- Likes # tea$/)
  const corrected = { ...misled, updatedAt: '2999-01-01T00:00:00.000Z' }
  const many = cardPrompt([corrected, ...Array(1000).fill(about)], [], undefined)
  expect(many).toMatch(/^.{0,3200}- Likes # tea$/s)
})

test('there is one card about the user for each question', async () => {
  const about = () => fetchMemoryCardItems(phone, { orbelId: 'user' })
  await postMemoryCardItem(phone, { key: 'location', content: 'Porto' })
  const item = await postMemoryCardItem(phone, { key: 'location', content: 'Lisbon' })
  expect((await about()).filter(({ key }) => key === 'location')).toEqual([item])
  await removeMemoryCardItem(phone, item.id)
  expect((await about()).map(({ key }) => key)).toEqual(['name'])
})

test('the planted cards leave something of each kind to tidy', async () => {
  const types = (await fetchMemoryCardSuggestions(phone)).map(({ type }) => type)
  expect([...new Set(types)]).toEqual(['full', 'conflict', 'duplicate', 'stale'])
})
