import { useState } from 'react'
import { useI18n } from '@/foundation/i18n/I18nProvider'
import { TextArea } from '@/foundation/widgets/TextField'
import { splitAllowlist } from './paperclip-settings'
import type { PaperclipPartProps } from './paperclip-work'

/** Who may wake the orbel, and whom it may wake. */
export function AllowlistsSection({ work, connector, save }: PaperclipPartProps) {
  const { t } = useI18n()
  const { allowedRequesterIds = [], allowedTargetAgentIds = [] } = connector
  const [requesters, setRequesters] = useState<string | null>(null)
  const [targets, setTargets] = useState<string | null>(null)
  const lists = {
    allowedRequesterIds: requesters === null ? allowedRequesterIds : splitAllowlist(requesters),
    allowedTargetAgentIds: targets === null ? allowedTargetAgentIds : splitAllowlist(targets),
  }
  const isChanged =
    lists.allowedRequesterIds.join() !== allowedRequesterIds.join() ||
    lists.allowedTargetAgentIds.join() !== allowedTargetAgentIds.join()

  const area = { rows: 4, autoCapitalize: 'off', spellCheck: false, disabled: work.busy } as const
  return (
    <form
      className="m-section"
      onSubmit={async (event) => {
        event.preventDefault()
        if (!(await save(lists))) return
        setRequesters(null)
        setTargets(null)
      }}
    >
      <h2 className="m-section-title">{t('paperclip.section.allowlists')}</h2>
      <div className="m-connector-card">
        <TextArea
          {...area}
          label={t('paperclip.allow.requesters')}
          hint={t('paperclip.allow.requesters_hint')}
          value={requesters ?? allowedRequesterIds.join('\n')}
          onChange={({ target }) => setRequesters(target.value)}
        />
        <TextArea
          {...area}
          label={t('paperclip.allow.targets')}
          hint={t('paperclip.allow.targets_hint')}
          value={targets ?? allowedTargetAgentIds.join('\n')}
          onChange={({ target }) => setTargets(target.value)}
        />
      </div>
      <div className="m-orbel-buttons">
        <button type="submit" className="m-button" disabled={work.busy || !isChanged}>
          {t('paperclip.save_lists')}
        </button>
      </div>
    </form>
  )
}
