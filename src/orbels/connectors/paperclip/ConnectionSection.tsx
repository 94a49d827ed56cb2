import { useState } from 'react'
import type { PaperclipConnector } from '@/api/connectors/paperclip-connector'
import { useClient } from '@/client/ClientProvider'
import { ask } from '@/foundation/ask'
import { useI18n } from '@/foundation/i18n/I18nProvider'
import { useTimeFormat } from '@/foundation/time/use-time-format'
import { Banner } from '@/foundation/widgets/Banner'
import { PaperclipTokenHowTo, PaperclipWebhookCard } from './PaperclipWebhookCard'
import type { PaperclipPartProps } from './paperclip-work'

interface ConnectionSectionProps extends Omit<PaperclipPartProps, 'save'> {
  onRemove: () => void
}

/** To what the orbel is connected, and whether that works. */
export function ConnectionSection({
  work: { orbel, busy, run, show },
  connector,
  onRemove,
}: ConnectionSectionProps) {
  const { t } = useI18n()
  const client = useClient()
  const format = useTimeFormat()
  const [isTested, setIsTested] = useState(false)
  const [newToken, setNewToken] = useState<string | null>(null)
  const { originAllowed, origin, baseUrl = '', lastError, lastErrorAt, webhookUrl = '' } = connector

  const test = () => {
    setIsTested(false)
    return run(async () => {
      try {
        await show(await client.testPaperclipConnector(orbel.id))
        setIsTested(true)
      } catch (error) {
        const { connector: seen } = await client.getPaperclipConnector(orbel.id)
        // What the server has noted of it stands with the connection and need not be said twice.
        if (!seen?.lastError || seen.lastErrorAt === lastErrorAt) throw error
        await show(seen)
      }
    })
  }
  const renewToken = async () => {
    if (!(await ask(t('paperclip.token.rotate_confirm')))) return
    await run(async () => {
      const renewed = await client.rotatePaperclipToken(orbel.id)
      setNewToken(renewed.inboundToken)
      await show(renewed.connector)
    })
  }

  const button = { type: 'button', className: 'm-button', disabled: busy } as const
  return (
    <section className="m-section">
      <h2 className="m-section-title">{t('paperclip.section.connection')}</h2>
      {originAllowed === false && (
        <Banner tone="warning">
          {t('paperclip.origin_blocked', { origin: origin ?? baseUrl })}
        </Banner>
      )}
      {newToken && (
        <PaperclipWebhookCard
          message={t('paperclip.token.issued')}
          webhookUrl={webhookUrl}
          token={newToken}
          onDone={() => setNewToken(null)}
        />
      )}
      <div className="m-connector-card">
        <Facts connector={connector} />
        {!newToken && <PaperclipTokenHowTo />}
      </div>
      {lastError && (
        <Banner tone="warning">
          {[lastErrorAt && format.dateTime(lastErrorAt), lastError].filter(Boolean).join(' · ')}
        </Banner>
      )}
      {isTested && <Banner tone="success">{t('paperclip.test_ok')}</Banner>}
      <div className="m-orbel-buttons">
        <button {...button} onClick={() => void test()}>
          {t('paperclip.test')}
        </button>
        <button {...button} onClick={() => void renewToken()}>
          {t('paperclip.token.rotate')}
        </button>
        <button {...button} className="m-button is-quiet is-danger" onClick={onRemove}>
          {t('paperclip.remove')}
        </button>
      </div>
    </section>
  )
}

const hidden = (hint: string | undefined) => (hint ? `••••${hint}` : '—')

function Facts({ connector }: { connector: PaperclipConnector }) {
  const { t } = useI18n()
  const format = useTimeFormat()
  const { companyName, companyId = '', agentName, agentId = '', tokenRotation } = connector
  const earlierUntil = tokenRotation?.previousExpiresAt
  const grace = earlierUntil && t('paperclip.token.grace', { time: format.dateTime(earlierUntil) })
  const facts = [
    ['instance', connector.baseUrl],
    ['company', companyName ? `${companyName} (${companyId})` : companyId],
    ['agent', `${agentName || '—'} (${agentId})`],
    ['key', hidden(connector.apiKeyHint)],
    ['webhook', connector.webhookUrl],
    ['token', [hidden(connector.inboundTokenHint), grace].filter(Boolean).join(' · ')],
    ['last_wake', format.dateTime(connector.lastWakeAt)],
  ] as const
  return (
    <dl className="m-paperclip-facts">
      {facts.map(([fact, value]) => (
        <div key={fact}>
          <dt>{t(`paperclip.fact.${fact}`)}</dt>
          <dd>{value}</dd>
        </div>
      ))}
    </dl>
  )
}
