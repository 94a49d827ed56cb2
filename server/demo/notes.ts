import { readFileSync } from 'node:fs'

const file = (name: string) => readFileSync(new URL(`./files/${name}`, import.meta.url))

const DAYS = ['Monday', 'Tuesday', 'Wednesday', 'Thursday', 'Friday', 'Saturday', 'Sunday']
const DISHES = ['Tomato soup', 'Dumplings', 'Lentil stew', 'Fried rice', 'Pancakes', 'Noodle soup']
const SHOPPING = ['tomatoes, cream', 'flour, cabbage', 'lentils', 'eggs, peas', 'milk', 'noodles']

/** A year of dinners: long enough to be scrolled. */
const dinners = Array.from({ length: 84 }, (_, day) => {
  const dish = (day * 5 + (day >> 3)) % DISHES.length
  return `| ${(day % 12) + 1} | ${DAYS[day % 7]} | ${DISHES[dish]} | ${SHOPPING[dish]} |`
})

/** Notes and files by their path; they show what a note can hold. */
export const demoNotes: Record<string, string | Uint8Array> = {
  'Welcome.md': `# Welcome to your notes

Notes are plain text in Markdown. They live on this device and on all your others.

- Link one note to another: [[Trips/Lake weekend|our weekend at the lake]].
- Plan with lists: [[Trips/Packing list]].
- Write formulas: [[学习/复利]].
- See all that a note can hold: [[Island guide]], in Chinese [[小岛指南]].

> [!tip] Two devices, one note
> Write on both at once and nothing is lost: the second text becomes a copy beside the first.
`,

  'Trips/Lake weekend.md': `# Lake weekend

Two nights at the lake, by train. What to take along is in the [[Packing list]].

| When | What | Booked |
| --- | --- | --- |
| Friday, 17:10 | Train from platform 4 | yes |
| Saturday | Boat to the island, lunch there | no |
| Sunday, 16:40 | Train home | yes |

> [!warning] The last boat leaves at 18:00
> After that there is only the path around the bay, about two hours on foot.
`,

  'Trips/Packing list.md': `# Packing list

For every trip:

- [x] Train tickets
- [ ] Charger
- [ ] Rain jacket

For the [[Lake weekend]]:

- [ ] Swimming things
- [ ] Sun cream
`,

  'Cooking/Tomato soup.md': `# Tomato soup

For four, in half an hour.

1. Soften **two onions** in olive oil, ten minutes.
2. Add **a kilo of tomatoes**, cut up, and two cloves of garlic.
3. Cook for fifteen minutes, then blend.
4. Salt, pepper, a spoon of cream.

> [!note]- If the tomatoes are sour
> A pinch of sugar helps more than another spoon of cream.
`,

  '学习/复利.md': `# 复利

本金 $P$，年利率 $r$，存 $n$ 年：

$$
A = P (1 + r)^n
$$

存 10 000 元，年利率 3%：

| 年 | 本息 |
| ---: | ---: |
| 1 | 10 300 |
| 10 | 13 439 |
| 30 | 24 273 |

> [!question] 多久翻一番？
> 用 72 除以利率的百分数：72 ÷ 3 = **24 年**。
`,

  '读书/书单.md': `# 书单

- [x] 《小王子》——重读，给女儿念
- [ ] 《乡土中国》
- [ ] 《昆虫记》，先看讲蝉的那一章

去图书馆前先看 [[Packing list|要带的东西]]。
`,

  'Trips/Island guide.md': `---
tags: [lake, summer]
---
# Island guide

![The island from the boat](Pictures/the%20island.png)

The island is **two kilometres** long and *very* quiet. ~~The café is closed.~~ It is open again!
Before you go, read [[Lake weekend|the plan]], and above all [[#When the boat leaves]].

## What to see

1. The lighthouse
   - 96 steps up
   - a view over the whole bay
2. The old mill
3. The beach on the west side, best at sunset

- [x] Ask for the key to the mill
- [ ] Bring binoculars

> A ship in harbour is safe, but that is not what ships are for.

> [!tip] Go early
> The first boat is almost empty.

> [!question]- How cold is the water?
> In June about 17 °C, in August 22 °C.

> [!danger] Don't swim near the jetty
> Boats turn there.

## When the boat leaves

| From | Monday to Friday | Weekend |
| :--- | :---: | ---: |
| The pier | 8:10 | 9:00 |
| The island | 18:00 | 18:00 |

The whole timetable: [[渡轮时刻表.pdf]]

### How far is it?

At $v = 12$ km/h the boat needs

$$
t = \\frac{s}{v} = \\frac{3.6}{12} = 0.3 \\text{ h}
$$

which is 18 minutes[^1].

\`\`\`js
const minutes = (3.6 / 12) * 60
\`\`\`

![[Waves.mp4]]

The ferry's horn: ![[Ferry horn.wav]]

What goes into the bag:

![[Packing list]]

---

More at [the harbour's page](https://harbour.example/island).<br>Last changed in May.

[^1]: Without wind.
`,

  'Trips/Pictures/the island.png': file('island.png'),
  'Trips/Waves.mp4': file('waves.mp4'),
  'Trips/Ferry horn.wav': file('ferry-horn.wav'),
  'Trips/渡轮时刻表.pdf': file('ferry-timetable.pdf'),

  '旅行/小岛指南.md': `# 小岛指南

![从码头看帆船](图片/湖上%20帆船.png)

小岛长**两公里**，*非常*安静。~~咖啡馆停业~~，现在又开了！
出发前先看 [[Packing list|行李清单]]，还有 [[#末班船]]。

## 看什么

1. 灯塔，96 级台阶
2. 老磨坊
3. 西边的沙滩，傍晚最好

- [x] 借磨坊的钥匙
- [ ] 带望远镜

> 行到水穷处，坐看云起时。

> [!tip] 赶早
> 第一班船几乎没人。

> [!warning]- 水凉吗？
> 六月约 17 °C，八月 22 °C。

## 末班船

| 出发 | 周一至周五 | 周末 |
| --- | --- | --- |
| 码头 | 8:10 | 9:00 |
| 小岛 | 18:00 | 18:00 |

全部班次见 [[渡轮时刻表.pdf]]。船速 $v = 12$ km/h，航程 3.6 公里：

$$
t = \\frac{3.6}{12} = 0.3 \\text{ 小时}
$$

![[湖上 帆船.png]]
`,

  '旅行/图片/湖上 帆船.png': file('sailing-boat.png'),

  'Trips/Ideas.md': `# Ideas

- Along the river by bicycle
- The mountain hut, once the snow is gone
`,

  'Cooking/Ideas.md': `# Ideas

- Bread with walnuts
- 葱油饼
`,

  'Cooking/Dinners.md': `# Dinners

| Week | Day | Dish | To buy |
| --- | --- | --- | --- |
${dinners.join('\n')}
`,

  'Inbox/To sort.md': `# To sort

- Photos of the lake
- The recipe that Mei sent
`,

  'Inbox/numbers.csv': `month,credits
April,310
May,275
`,
}
