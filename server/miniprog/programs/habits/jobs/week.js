// Writes the last seven days into a note. Days are texts such as "2026-03-01".

const DAY_MS = 24 * 60 * 60 * 1000
const dayOf = (time) => new Date(time).toISOString().slice(0, 10)

/** An editor may have put blanks into a line of the table. */
const plain = (line) => line.replace(/\s*\|\s*/g, '|')

/** Only the lines of the habits are changed or added: what the user has written in the note stays. */
function update(note, [head, dashes, ...rows]) {
  const lines = note.split('\n')
  const start = lines.findIndex((line) => plain(line) === plain(head))
  if (start < 0) return [note.trimEnd(), '', head, dashes, ...rows, ''].join('\n')
  let end = start + 1
  while (lines[end]?.startsWith('|')) end += 1
  const table = lines.slice(start, end)
  for (const row of rows) {
    const [, name] = plain(row).split('|')
    const index = table.findIndex((line) => plain(line).startsWith(`|${name}|`))
    table.splice(index < 0 ? table.length : index, index < 0 ? 0 : 1, row)
  }
  return [...lines.slice(0, start), ...table, ...lines.slice(end)].join('\n')
}

// biome-ignore lint/correctness/noUnusedVariables: the server calls it
async function run({ today, locale }) {
  const last = today ?? dayOf(Date.now())
  const habits = (await orbel.call('data.read', { name: 'habits.json' })) ?? []
  const weekly = await orbel.call('data.read', { name: 'weekly.json' })
  const days = Array.from({ length: 7 }, (_, index) =>
    dayOf(Date.parse(last) - (6 - index) * DAY_MS),
  )
  const isChinese = (locale ?? weekly?.locale ?? 'en') !== 'en'
  const names = isChinese ? '日一二三四五六' : 'SMTWTFS'
  const heads = days.map((day) => names[new Date(day).getUTCDay()])
  const rows = habits.map(({ name, done }) => {
    const marks = days.map((day) => (done.includes(day) ? '✓' : ' '))
    const count = marks.filter((mark) => mark === '✓').length
    log(`${name}: ${count}/7`)
    return `| ${[name.replaceAll('|', '/'), ...marks, `${count}/7`].join(' | ')} |`
  })
  const title = isChinese ? `# 习惯：${days[0]} 至 ${last}` : `# Habits, ${days[0]} to ${last}`
  const table = [
    `| ${[isChinese ? '习惯' : 'Habit', ...heads, ''].join(' | ')} |`,
    `| --- |${' :-: |'.repeat(7)} ---: |`,
    ...rows,
  ]
  const path = `Journal/Habits ${last}.md`
  const note = await orbel.call('vault.read', { path })
  await orbel.call('vault.write', { path, text: update(note ?? `${title}\n`, table) })
  return { path, habits: habits.length }
}
