import { useState } from 'react'
import { useI18n } from '@/foundation/i18n/I18nProvider'
import type { Translate } from '@/foundation/i18n/translate'
import type { ToolExecution, ToolPathChange } from '@/foundation/records/chat-records'
import {
  IconBook,
  IconCheck,
  IconChevronDown,
  IconClose,
  IconFolder,
  IconWrench,
} from '@/foundation/widgets/icons'
import { Spinner } from '@/foundation/widgets/Spinner'
import { isVaultChange } from '../files/written-files'
import { ToolImageGallery } from '../images/ChatImageThumb'
import { LineDiffView } from './LineDiffView'
import './tools.css'

interface ToolExecutionBlockProps {
  executions: ToolExecution[]
  onOpenFile?: (path: string, isVault: boolean) => void
  /** Whether it tells why a tool failed, too. */
  showsErrors?: boolean
}

const nameOf = (tool: ToolExecution) => tool.summary || tool.toolName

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

/** What the agent did for a reply, and the files that it wrote on the way. */
export function ToolExecutionBlock({
  executions,
  onOpenFile,
  showsErrors = false,
}: ToolExecutionBlockProps) {
  const { t } = useI18n()
  const [isExpanded, setIsExpanded] = useState(true)
  if (executions.length === 0) return null

  const images = executions.flatMap((tool) => tool.images ?? [])
  const title = (
    <>
      <BlockIcon executions={executions} />
      <span className="m-tools-title">{titleOf(t, executions)}</span>
    </>
  )
  // The title of a single tool says all, unless there is more to tell.
  const errorOf = (tool: ToolExecution) => (showsErrors && hasFailed(tool) ? tool.error : undefined)
  const hasMore =
    executions.length > 1 ||
    executions.some((tool) => tool.structuredPaths?.length || errorOf(tool))
  return (
    <div className={`m-tools${executions.some(hasFailed) ? ' has-failed' : ''}`}>
      {hasMore ? (
        <button
          type="button"
          className="m-quiet-toggle"
          aria-expanded={isExpanded}
          onClick={() => setIsExpanded(!isExpanded)}
        >
          {title}
          <IconChevronDown size={14} />
        </button>
      ) : (
        <p className="m-quiet-toggle">{title}</p>
      )}
      {hasMore && isExpanded && (
        <ul className="m-tools-list">
          {executions.map((tool, index) => (
            // biome-ignore lint/suspicious/noArrayIndexKey: two calls of one tool may share an id
            <li key={index} className={`m-tool is-${tool.status}`}>
              {executions.length > 1 && (
                <p className="m-tool-name">
                  <ToolStatus tool={tool} />
                  <span>{nameOf(tool)}</span>
                </p>
              )}
              {errorOf(tool) && <pre className="m-tool-error">{errorOf(tool)}</pre>}
              {tool.structuredPaths?.map((change) => (
                <ChangedFile
                  key={change.path}
                  change={change}
                  isVault={isVaultChange(tool, change)}
                  onOpenFile={onOpenFile}
                />
              ))}
            </li>
          ))}
        </ul>
      )}
      {images.length > 0 && <ToolImageGallery images={images} />}
    </div>
  )
}

function BlockIcon({ executions }: { executions: ToolExecution[] }) {
  if (executions.some((tool) => tool.status === 'running')) return <Spinner />
  return executions.every(hasFailed) ? <IconClose size={15} /> : <IconWrench size={15} />
}

function ToolStatus({ tool }: { tool: ToolExecution }) {
  if (tool.status === 'running') return <Spinner />
  return hasFailed(tool) ? <IconClose size={14} /> : <IconCheck size={14} />
}

interface ChangedFileProps extends Pick<ToolExecutionBlockProps, 'onOpenFile'> {
  change: ToolPathChange
  isVault: boolean
}

function ChangedFile({ change, isVault, onOpenFile }: ChangedFileProps) {
  const { t } = useI18n()
  const { path, previousContent, contentAfter } = change
  return (
    <>
      <button type="button" className="m-tool-file" onClick={() => onOpenFile?.(path, isVault)}>
        {isVault ? <IconBook size={15} /> : <IconFolder size={15} />}
        <span className="m-tool-path">{path}</span>
        <span className="m-tool-open">
          {t(isVault ? 'chat.tools.open_vault' : 'chat.tools.open_workspace')}
        </span>
      </button>
      {/* Servers leave it out where they know no difference. */}
      {typeof contentAfter === 'string' && (
        <LineDiffView before={previousContent} after={contentAfter} />
      )}
    </>
  )
}
