import type { CSSProperties } from 'react'
import type { CloudOrbelDetails } from '@/api/orbels/cloud-orbel-mind'
import { isCloudButlerSummary } from '@/api/orbels/cloud-orbel-records'
import { useClient } from '@/client/ClientProvider'
import { useAction } from '@/foundation/async/use-action'
import { useI18n } from '@/foundation/i18n/I18nProvider'
import { Banner } from '@/foundation/widgets/Banner'
import { IconChevronRight } from '@/foundation/widgets/icons'
import { Row } from '@/foundation/widgets/Row'
import { Section } from '@/foundation/widgets/Section'
import { failReadably } from '../cloud-orbel-error-text'
import { STYLE_DIMENSIONS } from '../persona'
import { ButlerObserveSettings } from './ButlerObserveSettings'

interface OverviewTabProps {
  details: Pick<CloudOrbelDetails, 'orbel' | 'soul'>
  onOpenSession: (sessionId: string) => void
}

/** Who an orbel is: its chat, what it can do, how it speaks, and the soul behind that. */
export function OverviewTab({ details: { orbel, soul }, onOpenSession }: OverviewTabProps) {
  const { t, locale } = useI18n()
  const client = useClient()
  const language = locale.resolved
  const opening = useAction(async () => {
    const { id, name, homeSessionId } = orbel
    const home = await client
      .openCloudOrbelHome(homeSessionId, { title: name, orbelId: id })
      .catch(failReadably(t))
    onOpenSession(home.id)
  })

  return (
    <>
      {isCloudButlerSummary(orbel) && (
        <>
          <Banner>{t('orbels.butler.details_hint')}</Banner>
          <ButlerObserveSettings />
        </>
      )}
      {opening.error && <Banner tone="danger">{opening.error}</Banner>}
      <Section>
        <Row title={t('orbels.creator.name')} value={orbel.name} />
        <Row
          title={<span className="m-orbel-link">{t('orbels.cloud.open_home')}</span>}
          end={<IconChevronRight />}
          disabled={opening.busy}
          onClick={() => void opening.run()}
        />
      </Section>

      <Section title={t('orbels.creator.abilities')}>
        {orbel.skillIds.length > 0 ? (
          <ul className="m-orbel-skills">
            {orbel.skillIds.map((skill) => (
              <li key={skill} className="m-tag">
                {skill}
              </li>
            ))}
          </ul>
        ) : (
          <p className="m-orbel-none">{t('orbels.details.skills_empty')}</p>
        )}
      </Section>

      <Section title={t('orbels.creator.style')}>
        <ul className="m-orbel-style">
          {STYLE_DIMENSIONS.map(({ id, left, right }) => {
            const trait = orbel.styleTraits.find(({ dimensionId }) => dimensionId === id)
            const value = trait?.value ?? 50
            return (
              <li key={id}>
                <span>{left[language]}</span>
                <span
                  className="m-orbel-style-track"
                  style={{ '--m-value': `${value}%` } as CSSProperties}
                />
                <span>{right[language]}</span>
                <output>{value}</output>
              </li>
            )
          })}
        </ul>
      </Section>

      <Section title={t('orbels.creator.soul')}>
        {soul ? (
          <p className="m-orbel-soul">{soul}</p>
        ) : (
          <p className="m-orbel-none">{t('orbels.details.soul_empty')}</p>
        )}
      </Section>
    </>
  )
}
