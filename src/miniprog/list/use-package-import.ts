/*
 * Runs the import of a package file and keeps its progress, messages and open upgrade question in
 * one state object. When the name is taken, the user either gets the upgrade dialog, through
 * `upgrade` in the state, or is asked to accept another name. The dialog's answer comes back as a
 * second call of `importMiniprogPackage` with options. `change` is returned too, so the owner can
 * write to the same state.
 */
import { useEffect, useRef, useState } from 'react'
import type { MiniprogImportOptions } from '@/api/miniprog/requests'
import { ask } from '@/foundation/ask'
import { failureText } from '@/foundation/network/failure-text'
import { useMiniprogServices } from '../miniprog-services'
import { isTransientNetworkError } from '../offline/cached-fetch'
import { takenNameOf, type UpgradeRequest, upgradeReportOf } from '../service/client-error'
import type { MiniprogImportResult } from '../service/records'
import type { MiniprogTranslate } from '../texts/use-miniprog-t'

interface ImportState {
  busy: boolean
  notice: string | null
  error: string | null
  /** Sends the same file once more, where only the line was to blame. */
  retry: (() => void) | null
  /**
   * Not null while the upgrade dialog is open; setting it to null closes the dialog.
   */
  upgrade: UpgradeRequest | null
}

const IDLE: ImportState = { busy: false, notice: null, error: null, retry: null, upgrade: null }

/** Brings a package file in: alone, beside an installed program of that name, or in its place. */
export function usePackageImport(t: MiniprogTranslate, onImported: () => void) {
  const { client } = useMiniprogServices()
  const [state, setState] = useState(IDLE)
  const isThere = useRef(true)
  useEffect(() => {
    // Set again on each run, because React's strict mode runs effect, cleanup and effect on one
    // mount while the ref keeps its value; without this line `change` would stay mute.
    isThere.current = true
    return () => {
      isThere.current = false
    }
  }, [])
  const change = (changes: Partial<ImportState>) => {
    if (isThere.current) setState((before) => ({ ...before, ...changes }))
  }

  async function importMiniprogPackage(options?: MiniprogImportOptions): Promise<void> {
    // `upgrade` is left as it is, so an open dialog stays up and shows its busy state.
    change({ busy: true, notice: null, error: null, retry: null })
    try {
      const result = await importOrAsk(options)
      if (!result) return
      change({ upgrade: null, notice: describeImport(result, t) })
      onImported()
    } catch (error) {
      // A failed replacement may carry a new report. It goes into the open request, which keeps
      // the suggested name and makes the dialog ask for consent again; without a new report the
      // dialog closes.
      const report = options?.upgrade ? upgradeReportOf(error) : null
      const upgrade = state.upgrade && report ? { ...state.upgrade, report } : null
      const again = () => void importMiniprogPackage({ ...options, retry: true })
      const retry = isTransientNetworkError(error) ? again : null
      change({ error: failureText(t, error), retry, upgrade })
    } finally {
      change({ busy: false })
    }
  }

  /** Null when there is nothing to tell: the user chose no file, or has a dialog to answer now. */
  async function importOrAsk(
    options: MiniprogImportOptions | undefined,
  ): Promise<MiniprogImportResult | null> {
    try {
      const result = await client.importPackage(options)
      if (!result) change({ upgrade: null })
      return result
    } catch (error) {
      const taken = takenNameOf(error)
      // With `as` or `upgrade` set the user has already answered once, so a further clash is
      // thrown as an error instead of being asked again.
      if (!taken || options?.as || options?.upgrade) throw error
      const { pkg, suggestion, upgrade } = taken
      if (upgrade) {
        change({ upgrade })
        return null
      }
      if (!suggestion) throw error
      // The import rests while the question is open, so `busy` is off until the user agrees.
      change({ busy: false })
      if (!(await ask(t('miniprog.import_rename', { pkg, suggestion })))) return null
      change({ busy: true })
      return client.importPackage({ as: suggestion, retry: true })
    }
  }

  return { ...state, change, importMiniprogPackage }
}

/**
 * An upgrade has its own text. Otherwise the sentences that apply are joined: no data files,
 * nothing skipped and 2 warnings give the first and the last.
 */
function describeImport(result: MiniprogImportResult, t: MiniprogTranslate): string {
  if (result.upgraded) return t('miniprog.import_upgraded', result)
  const { name, pkg, files, dataFiles, dataSkipped, warnings } = result
  return [
    t('miniprog.import_done', { name, pkg, files }),
    dataFiles > 0 && t('miniprog.import_data', { count: dataFiles }),
    dataSkipped && t('miniprog.import_data_skipped'),
    warnings.length > 0 && t('miniprog.import_warnings', { count: warnings.length }),
  ]
    .filter(Boolean)
    .join(' ')
}
