/** Moves whole files between the data directory and a URL without passing them through the page. */
export interface FileTransfer {
  /** Replaces the file once all of it has arrived; a refusal fails with `downloadRefused`. */
  download(
    url: string,
    path: string,
    headers: Record<string, string>,
    onProgress?: () => void,
  ): Promise<void>
  /** PUTs the file as one request. The answer may be a refusal. */
  upload(
    path: string,
    url: string,
    headers: Record<string, string>,
    onProgress?: () => void,
  ): Promise<UploadAnswer>
}

export interface UploadAnswer {
  status: number
  headers: Record<string, string>
}

/** The notes sync reads the status out of this text. */
export function downloadRefused(status: number, body: string): Error {
  return new Error(`HTTP download failed: ${status} ${body}`.trimEnd())
}
