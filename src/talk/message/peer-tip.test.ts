/*
 * Pins down how the content of a message becomes a tip, which tips stay silent and how they are
 * labelled. The cases start from one valid record and change single fields through `parse`, so a
 * failure points at the field that was changed.
 */
import { expect, test } from 'vitest'
import { isSilentPeerTip, parsePeerTip, peerTipLabel } from './peer-tip'

const TIP = { v: 1, direction: 'from', orbelId: 'o1', name: 'Mia' }
/**
 * The space in front shows that white space around the JSON does no harm. A change to undefined
 * removes the field, as JSON.stringify leaves such keys out.
 */
const parse = (change: object = {}) => parsePeerTip(` ${JSON.stringify({ ...TIP, ...change })}`)

test.each([{ v: 2 }, { direction: 'at' }, { orbelId: '' }, { name: undefined }])(
  'no tip with %j',
  (change) => expect(parse(change)).toBeNull(),
)

// The third is broken JSON; the last two are valid JSON but no plain object.
test.each(['', 'Hello', '{"v":1', '[1]', 'null'])('no tip in %j', (content) => {
  expect(parsePeerTip(content)).toBeNull()
})

test('a tip tells where the other orbel is at home, if anywhere', () => {
  expect(parse({ homeSessionId: ' s1 ', priority: 1 })).toEqual({
    direction: 'from',
    orbelId: 'o1',
    shortId: '',
    name: 'Mia',
    priority: true,
    peerMessageId: undefined,
    homeSessionId: 's1',
  })
  expect(parse({ homeSessionId: null })?.homeSessionId).toBeNull()
  // A blank id is trimmed to nothing and counts as absent, unlike null, which is kept.
  expect(parse({ homeSessionId: ' ' })?.homeSessionId).toBeUndefined()
})

test('only news to this orbel that is not urgent stays silent', () => {
  const tips = [parse(), parse({ priority: true }), parse({ direction: 'to' }), null]
  expect(tips.map(isSilentPeerTip)).toEqual([true, false, false, false])
})

test('the labels name the other orbel', () => {
  const labels = (['from', 'to'] as const).flatMap((direction) => {
    const tip = parse({ direction })
    // The check for null satisfies the type checker. Without a locale the label is Chinese.
    return tip && [peerTipLabel(tip, 'en'), peerTipLabel(tip)]
  })
  expect(labels).toEqual(['Message from Mia', '来自 Mia', 'Messaged Mia', '已发消息给Mia'])
})
