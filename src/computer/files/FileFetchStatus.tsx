import { useStore } from '@/foundation/state/store'
import { Spinner } from '@/foundation/widgets/Spinner'
import { COMPUTER_TEXTS, readingFileText } from '../computer-texts'
import type { WorkspaceFiles } from './workspace-files'

/** The file that is on its way, or why it can't be had. */
export function FileFetchStatus({ files }: { files: WorkspaceFiles }) {
  const fetching = useStore(files.store, (state) => state.fetching)
  if (!fetching) return null
  const { path, error } = fetching
  return (
    <div role={error ? 'alert' : 'status'} className="m-computer-status">
      {!error && <Spinner />}
      <span className="m-computer-status-text">
        {error ?? readingFileText(path.slice(path.lastIndexOf('/') + 1))}
      </span>
      <button type="button" className="m-button is-small is-quiet" onClick={files.cancelFetch}>
        {error ? COMPUTER_TEXTS.close : COMPUTER_TEXTS.cancel}
      </button>
    </div>
  )
}
