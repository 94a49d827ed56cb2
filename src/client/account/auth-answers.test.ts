import { expect, it } from 'vitest'
import { authChangesOfRefresh, authStateOfSignIn, normalizeUser } from './auth-answers'

const user = { id: 'u1', username: 'ada', isAdmin: false, credit: 5, credits: { total: 5 } }

it.each([
  ['its own record', { user: { credits: { total: 7, monthly: 2, permanent: 5 } } }, [7, 2, 5]],
  ['the answer', { user: {}, credits: { total: 7 } }, [7, undefined, undefined]],
  ['the user', { user: { total: 7, monthly: 2, credit: 1 } }, [7, 2, undefined]],
  ['one number', { user: { credit: 7 } }, [7, undefined, undefined]],
  ['nowhere', { user: { credit: '7' } }, [0, undefined, undefined]],
])('finds the credits of a sign-in in %s', (_, answer, [total, monthly, permanent]) => {
  expect(normalizeUser(answer)).toMatchObject({ credit: total, credits: { total } })
  expect(normalizeUser(answer)?.credits).toEqual({ total, monthly, permanent })
})

it('keeps of a sign-in answer only what it understands', () => {
  const policy = { level: 'recommended', minVersion: '1', title: 'Update', message: 'Please' }
  const answer = { accessToken: 't', mode: 'both', skills: 'all', avatar: 7, versionPolicy: policy }
  expect(authStateOfSignIn(answer)).toMatchObject({
    ...{ user: null, accessToken: 't', mode: null, webUrl: null, storage: null, feedback: null },
    ...{ searchProviders: [], skills: [], versionPolicy: policy },
    avatar: { status: 'none', generation: 0 },
  })
  const blocked = { ...answer, versionPolicy: { ...policy, level: 'blocked' } }
  expect(authStateOfSignIn(blocked).versionPolicy).toBeNull()
})

const partOf = (record: object) => expect.objectContaining(record)

it.each([
  ['says nothing', {}, {}],
  ['has only nonsense', { storage: 1, globalSettings: [], credit: 'much' }, {}],
  [
    'tells of storage',
    { storage: { usedBytes: 1, totalBytes: 2 } },
    { storage: partOf({ usedBytes: 1 }) },
  ],
  ['ends the offers', { creditGrants: null }, { creditGrants: { count: 0, items: [] } }],
  ['takes things away', { asr: null, timezone: null }, { asr: null, timezone: null }],
  [
    'has a new total',
    { credit: 12 },
    { user: partOf({ credit: 12, credits: { total: 12, monthly: 3 } }) },
  ],
])('a refresh that %s changes no more than that', (_, answer, changes) => {
  const signedIn = { ...user, credits: { total: 5, monthly: 3 } }
  expect(authChangesOfRefresh(answer, signedIn)).toEqual(changes)
})
