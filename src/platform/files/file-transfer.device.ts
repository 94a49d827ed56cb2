import {
  type FileTransferError,
  FileTransfer as FileTransferPlugin,
} from '@capacitor/file-transfer'
import type { FileReplacement } from './file-replacement.device'
import { downloadRefused, type FileTransfer } from './file-transfer'

const OPTIONS = { shouldEncodeUrlParams: false, progress: true }

export function createDeviceFileTransfer(
  uriOf: (path: string) => Promise<string>,
  { newPart, place }: FileReplacement,
): FileTransfer {
  const listeners = new Map<string, () => void>()
  let isListening = false

  /** The plugin tells of all transfers together, by their URLs. */
  async function whileListening<Result>(
    url: string,
    onProgress: () => void,
    work: () => Promise<Result>,
  ): Promise<Result> {
    if (!isListening) {
      isListening = true
      await FileTransferPlugin.addListener('progress', (progress) =>
        listeners.get(progress.url)?.(),
      )
    }
    listeners.set(url, onProgress)
    // One that was given up may end while the next try for the same URL is under way.
    return work().finally(() => listeners.get(url) === onProgress && listeners.delete(url))
  }

  return {
    async download(url, path, headers, onProgress = () => undefined) {
      const part = newPart()
      const request = { url, path: await uriOf(part), headers, ...OPTIONS }
      const receive = () =>
        FileTransferPlugin.downloadFile(request).catch((error) => {
          const { httpStatus, body } = answerIn(error)
          throw httpStatus ? downloadRefused(httpStatus, body ?? '') : error
        })
      await whileListening(url, onProgress, receive)
      await place(part, path)
    },

    async upload(path, url, headers, onProgress = () => undefined) {
      const request = { url, path: await uriOf(path), headers, ...OPTIONS }
      try {
        const send = () => FileTransferPlugin.uploadFile({ ...request, method: 'PUT' })
        const answer = await whileListening(url, onProgress, send)
        return { status: Number(answer.responseCode) || 0, headers: answer.headers ?? {} }
      } catch (error) {
        const { httpStatus, headers } = answerIn(error)
        if (!httpStatus) throw error
        return { status: httpStatus, headers: headers ?? {} }
      }
    },
  }
}

/** The plugin fails when the server refuses, and puts the server's answer into the error. */
function answerIn(error: unknown): Partial<FileTransferError> {
  return (error as { data?: FileTransferError })?.data ?? {}
}
