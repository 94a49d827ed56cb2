/** As much of it as the measurement uses; the package brings no types. */
declare module 'pouchdb-browser' {
  export default class PouchDB {
    constructor(name: string)
    replicate: { from(url: string): Promise<unknown> }
    info(): Promise<{ doc_count: number }>
    destroy(): Promise<unknown>
  }
}
