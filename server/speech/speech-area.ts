import { randomUUID } from 'node:crypto'
import type { AsrQuota } from '@/api/speech-credentials'
import type { Account } from '../account/accounts'
import { inUserLanguage } from '../core/pages/language'
import type { ServerCore } from '../core/server-core'
import { recognise, SPOKEN, SPOKEN_ZH } from './recogniser'

const DICTATIONS_PER_MONTH = 300
const CREDENTIAL_MS = 60_000
const SOCKET_PATH = '/speech/v1'

/** Lets so many dictations a month begin, and plays the speech recognition that hears them. */
export function registerSpeech({ accounts, signedIn, sockets, state }: ServerCore): void {
  const awaited = new Map<string, { sentences: string[]; until: number }>()

  const usageOf = ({ id }: Account) => {
    const record = state.record(`${id}/dictations`, () => ({ yearMonth: '', used: 0 }))
    const yearMonth = new Date().toISOString().slice(0, 7)
    if (record.value.yearMonth !== yearMonth) Object.assign(record.value, { yearMonth, used: 0 })
    return record
  }
  const quotaOf = (account: Account): AsrQuota => {
    const { yearMonth, used } = usageOf(account).value
    const limit = DICTATIONS_PER_MONTH
    return { enabled: true, configured: true, used, limit, remaining: limit - used, yearMonth }
  }
  accounts.addFact('asr', quotaOf)

  signedIn.post('/api/client/asr/realtime-credential', (c) => {
    const { account } = c.var
    if (quotaOf(account).remaining <= 0) {
      const error = 'Voice input is used up for this month'
      return c.json({ error, code: 'ASR_QUOTA_EXCEEDED', asr: quotaOf(account) }, 429)
    }
    const usage = usageOf(account)
    usage.value.used += 1
    usage.save()

    const now = Date.now()
    for (const [id, { until }] of awaited) if (until < now) awaited.delete(id)
    const voiceId = randomUUID()
    const expiresAt = now + CREDENTIAL_MS
    const language = inUserLanguage(c, 'en', 'zh')
    awaited.set(voiceId, { sentences: language === 'zh' ? SPOKEN_ZH : SPOKEN, until: expiresAt })

    const url = new URL(`${SOCKET_PATH}?voice_id=${voiceId}`, c.req.url)
    url.protocol = 'ws:'
    return c.json({ url: url.href, voiceId, expiresAt, asr: quotaOf(account) })
  })

  sockets.on(SOCKET_PATH, (socket, url) => {
    const voiceId = url.searchParams.get('voice_id') ?? ''
    const dictation = awaited.get(voiceId)
    awaited.delete(voiceId)
    if (dictation && dictation.until >= Date.now()) return recognise(socket, dictation.sentences)
    socket.send(JSON.stringify({ code: 4002, message: 'The credential is not valid' }))
    socket.close()
  })
}
