import type { ProgramText } from '../program/program-manifest'

interface MarketEntry {
  /** One emoji. */
  icon: string
  readme: ProgramText
  changelog: ProgramText
  /** Sample data by file name. */
  seed: Record<string, unknown>
}

const FIRST_VERSION = { en: '## 1.0.0\n\nThe first version.', zh: '## 1.0.0\n\n第一个版本。' }

const lastDays = (...daysAgo: number[]) =>
  daysAgo.map((days) => new Date(Date.now() - days * 86_400_000).toISOString().slice(0, 10))

/** What the market tells of the programs that come with the server. */
export const MARKET_ENTRIES: Record<string, MarketEntry> = {
  units: {
    icon: '📐',
    readme: {
      en: 'Type an amount and read it in every other unit. Tap a result to go on from there.\n\nLengths, weights and temperatures work without a connection; money uses the last known rates.',
      zh: '输入一个数值，立刻看到所有其他单位。点一下结果，就从那里继续换算。\n\n长度、重量和温度不需要网络；货币使用最近一次的汇率。',
    },
    changelog: FIRST_VERSION,
    seed: { 'last.json': { kind: 'length', chosen: { length: 'mi' }, amount: '26.2' } },
  },
  habits: {
    icon: '✅',
    readme: {
      en: 'A list for today, a streak for each habit, a month to look back on.\n\nIf you like, the week goes into your notes every Sunday.',
      zh: '今天的清单、每个习惯的连续天数，还有可以回顾的月历。\n\n愿意的话，每周日把一周小结写进笔记。',
    },
    changelog: FIRST_VERSION,
    seed: {
      'habits.json': [
        { id: 'read', name: 'Read ten pages', done: lastDays(1, 2, 3, 4) },
        { id: 'walk', name: 'Walk', done: lastDays(0, 1, 3) },
      ],
    },
  },
  places: {
    icon: '🗺️',
    readme: {
      en: 'Places that you want to see, on a map. Each one is a note in your folder Travel, so that you can write to it wherever you are.',
      zh: '想去的地方都在地图上。每个地点都是 Travel 目录里的一篇笔记，随时可以补充。',
    },
    changelog: FIRST_VERSION,
    seed: { 'view.json': { x: 0.53, y: 0.34, zoom: 3 } },
  },
}
