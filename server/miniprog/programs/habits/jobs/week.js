// Writes the last seven days into a note. Days are texts such as "2026-03-01".

const DAY_MS = 24 * 60 * 60 * 1000
const dayOf = (time) => new Date(time).toISOString().slice(0, 10)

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
  const text = [
    title,
    '',
    `| ${[isChinese ? '习惯' : 'Habit', ...heads, ''].join(' | ')} |`,
    `| --- |${' :-: |'.repeat(7)} ---: |`,
    ...rows,
    '',
  ].join('\n')
  const path = `Journal/Habits ${last}.md`
  await orbel.call('vault.write', { path, text })
  return { path, habits: habits.length }
}
