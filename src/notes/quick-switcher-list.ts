export interface SwitcherNote {
  path: string
  basename: string
  title: string
}

const SHOWN_NOTES = 50

/** How well a note fits what the user has typed; 0 when it doesn't. */
export function scoreQuickSwitcherNote(query: string, note: SwitcherNote): number {
  const wanted = query.trim().toLowerCase()
  if (!wanted) return 1
  const basename = note.basename.toLowerCase()
  const title = note.title.toLowerCase()
  if (basename === wanted || title === wanted) return 100
  if (basename.startsWith(wanted)) return 90
  if (title.startsWith(wanted)) return 80
  if (basename.includes(wanted)) return 60
  if (title.includes(wanted)) return 50
  if (note.path.toLowerCase().includes(wanted)) return 30
  return hasLettersInOrder(basename, wanted) ? 15 : 0
}

function hasLettersInOrder(text: string, letters: string): boolean {
  let from = 0
  for (const letter of letters) {
    const at = text.indexOf(letter, from)
    if (at < 0) return false
    from = at + letter.length
  }
  return true
}

const { compare } = new Intl.Collator()

/** The best first. */
export function findNotes<Note extends SwitcherNote>(
  query: string,
  notes: readonly Note[],
): Note[] {
  return notes
    .map((note) => ({ note, score: scoreQuickSwitcherNote(query, note) }))
    .filter(({ score }) => score > 0)
    .sort((a, b) => b.score - a.score || compare(a.note.path, b.note.path))
    .slice(0, SHOWN_NOTES)
    .map(({ note }) => note)
}
