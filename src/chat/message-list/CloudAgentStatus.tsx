import type { ReactNode } from 'react'
import type { CloudActivityChip } from '@/api/chat/cloud-activity-chip'
import { useI18n } from '@/foundation/i18n/I18nProvider'
import { imChannelLabel } from '@/foundation/i18n/im-channel'

interface CloudAgentStatusProps {
  status: CloudActivityChip
  agentName?: string
  avatar: ReactNode
}

/** Says that the agent works on, though no reply is being written. */
export function CloudAgentStatus({ status, agentName, avatar }: CloudAgentStatusProps) {
  const { t } = useI18n()
  if (status.kind === 'hidden') return null
  const lanes = status.lanes.map(({ kind, title }) => {
    const channel = kind === 'paperclip' ? t('paperclip.nav') : imChannelLabel(kind, t)
    return [channel, title?.trim()].filter(Boolean).join(' · ')
  })
  return (
    <p className="m-agent-status" role="status">
      {avatar}
      {t('cloud_jobs.status.working', { name: agentName?.trim() || 'Orbel' })}
      <span className="m-typing-dots" />
      {lanes.length > 0 && (
        <span className="m-agent-lanes" title={lanes.join('\n')}>
          {t('chat.agent.background', { jobs: lanes.join(' · ') })}
        </span>
      )}
    </p>
  )
}
