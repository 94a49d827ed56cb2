import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterAll, expect, onTestFinished, test } from 'vitest'
import {
  fetchCreditGrantDetail,
  fetchCreditGrants,
  postCreditGrantClaim,
  postCreditGrantDismiss,
} from '@/api/grants/credit-grants'
import { signInTo, startTestServer } from '../test-server'

const server = await startTestServer()
const phone = await signInTo(server)
afterAll(() => server.stop())

const offers = async (options = {}) => (await fetchCreditGrants(phone, options))!.items
const offer = async (words: string) =>
  (await offers()).find(({ summary }) => summary.includes(words))!

test('a gift raises the balance once', async () => {
  const gift = await offer('get you started')
  expect(await fetchCreditGrantDetail(phone, gift.id)).toMatchObject({
    detail: { title: 'Welcome to Orbel' },
    status: 'pending',
  })
  const { data } = await phone.send('GET', '/api/client/me')
  const before = (data as { credit: { total: number } }).credit.total
  expect(await postCreditGrantClaim(phone, gift.id)).toMatchObject({
    success: true,
    granted: { amount: 50, accountType: 'permanent' },
    credit: { total: before + 50 },
  })
  expect(await offers()).not.toContainEqual(gift)
  expect(await postCreditGrantClaim(phone, gift.id)).toMatchObject({
    success: false,
    status: 409,
    code: 'CLAIM_ALREADY_DONE',
  })
})

test('a claimed gift stays claimed when the server starts again', async () => {
  const stateFolder = mkdtempSync(join(tmpdir(), 'orbel-grants-'))
  onTestFinished(() => rmSync(stateFolder, { recursive: true }))
  const claim = async (id?: string) => {
    const next = await startTestServer({ stateFolder })
    const device = await signInTo(next)
    const gift = id ?? (await fetchCreditGrants(device))!.items[0]!.id
    const { success } = await postCreditGrantClaim(device, gift)
    await next.stop()
    return { gift, success }
  }
  const { gift, success } = await claim()
  expect([success, (await claim(gift)).success]).toEqual([true, false])
})

test('a reward waits for its day', async () => {
  const { id } = await offer('Spring')
  expect(await postCreditGrantClaim(phone, id)).toMatchObject({ code: 'CLAIM_NOT_YET' })
  expect(await postCreditGrantClaim(phone, 'nothing')).toMatchObject({ code: 'CLAIM_NOT_FOUND' })
  expect(await fetchCreditGrantDetail(phone, 'nothing')).toBeNull()
})

test('a dismissed reward reminds nobody but can still be found', async () => {
  const { id } = await offer('feedback')
  expect(await postCreditGrantDismiss(phone, id)).toBe(true)
  const isListed = (items: { id: string }[]) => items.some((item) => item.id === id)
  expect(isListed(await offers())).toBe(false)
  expect(isListed(await offers({ includeDismissed: true }))).toBe(true)
})
