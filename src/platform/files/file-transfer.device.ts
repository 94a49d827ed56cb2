import {
  type FileTransferError,
  FileTransfer as FileTransferPlugin,
} from '@capacitor/file-transfer'
import type { FileReplacement } from './file-replacement.device'
import { downloadRefused, type FileTransfer } from './file-transfer'

export function createDeviceFileTransfer(
  uriOf: (path: string) => Promise<string>,
  { newPart, place }: FileReplacement,
): FileTransfer {
  return {
    async download(url, path, headers) {
      const part = newPart()
      const request = { url, path: await uriOf(part), headers, shouldEncodeUrlParams: false }
      await FileTransferPlugin.downloadFile(request).catch((error) => {
        const { httpStatus, body } = answerIn(error)
        throw httpStatus ? downloadRefused(httpStatus, body ?? '') : error
      })
      await place(part, path)
    },

    async upload(path, url, headers) {
      const request = { url, path: await uriOf(path), headers, shouldEncodeUrlParams: false }
      try {
        const answer = await FileTransferPlugin.uploadFile({ ...request, method: 'PUT' })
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
