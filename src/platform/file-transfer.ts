/** Moves whole files between the data directory and a URL without passing them through the page. */
export interface FileTransfer {
  /** Replaces the file once all of it has arrived. */
  download(url: string, path: string, headers: Record<string, string>): Promise<void>
  /** PUTs the file as one request. */
  upload(
    path: string,
    url: string,
    headers: Record<string, string>,
  ): Promise<{ status: number; headers: Record<string, string> }>
}
