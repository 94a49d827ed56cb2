/*
 * Wraps the given fetch and files as a phone's own requests and transfers, so that kills, weather
 * and full disks reach these too.
 */
import { downloadRefused } from '@/platform/files/file-transfer'
import type { DataFiles } from '@/platform/files/files'
import type { SyncHost } from '@/vault/wire/host'

/** Requests and transfers by the phone's system, over the same connections. */
export function phoneAbilities(
  files: DataFiles,
  request: typeof fetch,
): Pick<SyncHost, 'http' | 'transfer'> {
  return {
    http: {
      async request({ url, method, headers, data }) {
        const answer = await request(url, { method, headers, body: data as BodyInit })
        return {
          status: answer.status,
          headers: {},
          data: new Uint8Array(await answer.arrayBuffer()),
        }
      },
    },
    transfer: {
      async download(url, path, headers) {
        const answer = await request(url, { headers })
        if (!answer.ok) throw downloadRefused(answer.status, await answer.text())
        // The whole body is there before the file is written, so a connection that fails leaves no
        // partial file.
        await files.write(path, new Uint8Array(await answer.arrayBuffer()))
      },
      async upload(path, url, headers) {
        const body = await files.read(path)
        const answer = await request(url, { method: 'PUT', headers, body })
        // Unlike a download, a refused upload does not throw: the caller has to look at the
        // status.
        return { status: answer.status, headers: { etag: answer.headers.get('etag') ?? '' } }
      },
    },
  }
}
