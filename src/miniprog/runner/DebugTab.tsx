import { useState } from 'react'
import { useAction } from '@/foundation/async/use-action'
import { type Store, useStore } from '@/foundation/state/store'
import { useTimeFormat } from '@/foundation/time/use-time-format'
import { useMiniprogServices } from '../miniprog-services'
import type { MiniprogTestReport } from '../service/records'
import type { MiniprogTranslate } from '../texts/use-miniprog-t'
import type { MiniprogLogLine } from './open-program'
import './debug.css'

/** Whoever looks at another tab meanwhile finds the results afterwards. */
export function useProgramTests(pkg: string) {
  const { client } = useMiniprogServices()
  const [report, setReport] = useState<MiniprogTestReport | null>(null)
  const { busy, error, run } = useAction(async () => {
    setReport(null)
    setReport(await client.test(pkg))
  })
  return { busy, error, run, report }
}

interface DebugTabProps {
  tests: ReturnType<typeof useProgramTests>
  screen: Store<{ log: MiniprogLogLine[] }>
  t: MiniprogTranslate
}

/** For whoever builds the program: its tests, and what its page has done. */
export function DebugTab({ tests, screen, t }: DebugTabProps) {
  const { clock } = useTimeFormat()
  const log = useStore(screen, (state) => state.log)
  const { busy, error, run, report } = tests
  return (
    <div className="m-debug">
      <button type="button" className="m-button" disabled={busy} onClick={() => void run()}>
        {t(busy ? 'miniprog.debug.running' : 'miniprog.debug.run_tests')}
      </button>
      {error && <p className="m-debug-error">{error}</p>}
      {report && <TestReport report={report} t={t} />}
      {log.length === 0 ? (
        <p className="m-runner-empty">{t('miniprog.debug.logs_empty')}</p>
      ) : (
        <ol className="m-debug-log">
          {log.map(({ id, level, text, at }) => (
            <li key={id} className={`is-${level}`}>
              <time>{clock(at, { seconds: true })}</time>
              <span>{level === 'call' ? `→ ${text}` : text}</span>
            </li>
          ))}
        </ol>
      )}
    </div>
  )
}

function TestReport({ report, t }: { report: MiniprogTestReport; t: MiniprogTranslate }) {
  const { validation, results } = report
  return (
    <div className="m-debug-report" role="status">
      {validation.ok && <p className="is-good">{t('miniprog.debug.validation_ok')}</p>}
      {!validation.ok &&
        validation.errors.map((text) => (
          <p key={text} className="is-bad">
            {text}
          </p>
        ))}
      {validation.warnings.map((text) => (
        <p key={text} className="is-warning">
          {text}
        </p>
      ))}
      {results.map(({ file, name, passed, error, steps }) => (
        <div key={`${file} ${name}`}>
          <p className={passed ? 'is-good' : 'is-bad'}>
            {passed ? 'PASS' : 'FAIL'} {file} – {name}
          </p>
          {error && <p className="is-bad">{error}</p>}
          {steps
            .filter(({ ok }) => !ok)
            .map(({ index, kind, message }) => (
              <p key={index} className="is-bad">
                step {index < 0 ? 'onLoad' : index} ({kind}): {message}
              </p>
            ))}
        </div>
      ))}
    </div>
  )
}
