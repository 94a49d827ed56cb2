/*
 * Adds up moved bytes in `pending`, saves them locally after a short delay and reports them at
 * intervals once `start` was called. A report sends a snapshot, and only an acknowledgement
 * subtracts it, so a refused report loses nothing. The shared counter loads its stored totals when
 * this module is first imported. Until `setTrafficReportAuth` has provided a token and a server
 * URL, its reports come back false and the bytes keep adding up.
 */
import { withCurrentDeviceHeaders } from '@/api/account/device-identity'
import { request } from '@/api/http/request'
import { joinServerUrl } from '@/api/http/server-url'
import { readLocalJson, writeLocal } from '@/foundation/state/local-store'
import { asPlainObject, wholeCount } from '@/foundation/values/json-values'

const STORAGE_KEY = 'orbel_traffic_counters'
const REPORT_INTERVAL_MS = 5 * 60 * 1000
const SAVE_DELAY_MS = 1000

interface TrafficTotals {
  uploadBytes: number
  downloadBytes: number
}

interface TrafficStorage {
  load(): TrafficTotals
  save(totals: TrafficTotals): void
}

/** Adds up the bytes that the sync moves and reports them to the server from time to time. */
export class TrafficCounter {
  private pending: TrafficTotals
  private timer: ReturnType<typeof setInterval> | undefined
  private running: Promise<void> | undefined
  private saveTimer: ReturnType<typeof setTimeout> | undefined

  constructor(
    private readonly storage: TrafficStorage,
    /** Says whether the server has taken note. */
    private readonly report: (totals: TrafficTotals) => Promise<boolean>,
    private readonly intervalMs = REPORT_INTERVAL_MS,
  ) {
    this.pending = storage.load()
  }

  recordUpload(bytes: number): void {
    this.record('uploadBytes', bytes)
  }

  recordDownload(bytes: number): void {
    this.record('downloadBytes', bytes)
  }

  start(): void {
    // Without this, a second start would leave the first interval running with no way to clear it.
    this.stop()
    this.timer = setInterval(() => void this.flush(), this.intervalMs)
  }

  stop(): void {
    // Only the interval ends; a report under way and a waiting save still finish.
    clearInterval(this.timer)
  }

  /** Reports now. What the server doesn't acknowledge stays for the next time. */
  flush(): Promise<void> {
    // Callers during a report get the same promise, since a second report would send the same
    // bytes twice. `finally` clears it after a failure too, so the next call can try again.
    this.running ??= this.reportPending().finally(() => {
      this.running = undefined
    })
    return this.running
  }

  /** At sign-out: the next account must not answer for what this one moved. */
  discard(): void {
    // A new object, not zeros in the old one: a report under way still subtracts from the object
    // it began with. Otherwise 1000 bytes acknowledged late would turn 5 new ones into -995.
    this.pending = { uploadBytes: 0, downloadBytes: 0 }
    this.storage.save(this.pending)
  }

  private record(direction: keyof TrafficTotals, bytes: number): void {
    // Fractions are cut, so 2.9 adds 2; zero, negative and non-finite sizes add nothing.
    const added = wholeCount(bytes)
    if (!added) return
    this.pending[direction] += added
    this.saveSoon()
  }

  /** Notes arrive by the hundred, and whoever reads local storage hears of each change. */
  private saveSoon(): void {
    // Later changes don't push the timer back, so a steady flow of notes is still saved about once
    // a second.
    this.saveTimer ??= setTimeout(() => {
      this.saveTimer = undefined
      this.storage.save(this.pending)
    }, SAVE_DELAY_MS)
  }

  private async reportPending(): Promise<void> {
    const { pending } = this
    // `record` changes `pending` in place while the report is awaited, so the amount sent has to
    // be fixed here.
    const reported = { ...pending }
    if (reported.uploadBytes === 0 && reported.downloadBytes === 0) return
    if (!(await this.report(reported))) return
    // Subtracting keeps what came meanwhile: 1500 counted with 1000 reported leaves 500.
    pending.uploadBytes -= reported.uploadBytes
    pending.downloadBytes -= reported.downloadBytes
    // After a discard this is no longer the object subtracted from above, and the old account's
    // totals must not be written back.
    this.storage.save(this.pending)
  }
}

interface TrafficReportAuth {
  getAccessToken(): string | null
  getWebUrl(): string | null
}

let auth: TrafficReportAuth | undefined

export function setTrafficReportAuth(provider: TrafficReportAuth): void {
  auth = provider
}

async function reportToServer(totals: TrafficTotals): Promise<boolean> {
  const accessToken = auth?.getAccessToken()
  const webUrl = auth?.getWebUrl()
  if (!accessToken || !webUrl) return false
  const url = joinServerUrl(webUrl, '/api/client/usage/report')
  const headers = withCurrentDeviceHeaders({ Authorization: `Bearer ${accessToken}` })
  const { ok, data } = await request({ method: 'POST', url, headers, body: totals })
  // A successful status isn't enough; without `acknowledged: true` the bytes stay pending.
  return ok && asPlainObject(data)?.acknowledged === true
}

const localTotals: TrafficStorage = {
  load() {
    // Each total that is missing or unreadable starts at 0 without affecting the other.
    const stored = asPlainObject(readLocalJson(STORAGE_KEY))
    return {
      uploadBytes: wholeCount(stored?.uploadBytes) ?? 0,
      downloadBytes: wholeCount(stored?.downloadBytes) ?? 0,
    }
  },
  save: (totals) => void writeLocal(STORAGE_KEY, JSON.stringify(totals)),
}

export const trafficCounter = new TrafficCounter(localTotals, reportToServer)
