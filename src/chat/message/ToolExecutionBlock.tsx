import { useState } from 'react'
import { useI18n } from '@/foundation/i18n/I18nProvider'
import { describeToolName } from '@/foundation/i18n/tool-name'
import type { Translate } from '@/foundation/i18n/translate'
import type { ToolExecution } from '@/foundation/records/chat-records'
import { IconCheck, IconChevronDown, IconClose, IconWrench } from '@/foundation/widgets/icons'
import { Spinner } from '@/foundation/widgets/Spinner'

interface ToolExecutionBlockProps {
  executions: ToolExecution[]
  onOpenFile: (path: string, isVault: boolean) => void
}

const nameOf = (tool: ToolExecution) => tool.summary || describeToolName(tool.toolName).formatted

const hasFailed = (tool: ToolExecution) => tool.status === 'error'

function titleOf(t: Translate, executions: ToolExecution[]): string {
  const [only, ...others] = executions
  if (only && others.length === 0) return nameOf(only)
  const count = executions.length
  const failed = executions.filter(hasFailed).length
  return failed > 0
    ? t('chat.tools.summary_failed', { count, failed })
    : t('chat.tools.summary', { count })
}

/** What the agent did for a reply. */
export function ToolExecutionBlock({ executions }: ToolExecutionBlockProps) {
  const { t } = useI18n()
  const [isExpanded, setIsExpanded] = useState(true)
  if (executions.length === 0) return null

  const isRunning = executions.some((tool) => tool.status === 'running')
  return (
    <div className={`m-tools${executions.some(hasFailed) ? ' has-failed' : ''}`}>
      <button
        type="button"
        className="m-tools-header"
        aria-expanded={isExpanded}
        onClick={() => setIsExpanded(!isExpanded)}
      >
        {isRunning ? (
          <Spinner />
        ) : executions.every(hasFailed) ? (
          <IconClose size={15} />
        ) : (
          <IconWrench size={15} />
        )}
        <span className="m-tools-title">{titleOf(t, executions)}</span>
        <IconChevronDown size={14} />
      </button>
      {isExpanded && executions.length > 1 && (
        <ul className="m-tools-list">
          {executions.map((tool, index) => (
            // biome-ignore lint/suspicious/noArrayIndexKey: two calls of a tool may share an id
            <li key={index} className={`m-tool is-${tool.status}`}>
              <ToolStatus tool={tool} />
              <span>{nameOf(tool)}</span>
            </li>
          ))}
        </ul>
      )}
    </div>
  )
}

function ToolStatus({ tool }: { tool: ToolExecution }) {
  if (tool.status === 'running') return <Spinner />
  return hasFailed(tool) ? <IconClose size={14} /> : <IconCheck size={14} />
}
