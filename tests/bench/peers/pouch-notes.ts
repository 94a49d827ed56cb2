import PouchDB from 'pouchdb-browser'

/** Fetches all notes of a server into the browser; resolves to their number. */
async function fetchNotes(url: string): Promise<number> {
  const notes = new PouchDB(`notes-${crypto.randomUUID()}`)
  await notes.replicate.from(url)
  const { doc_count } = await notes.info()
  await notes.destroy()
  return doc_count
}

Object.assign(window, { fetchNotes })
