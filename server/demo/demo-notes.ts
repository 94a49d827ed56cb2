/** Notes by their path; they show what a note can hold. */
export const demoNotes: Record<string, string> = {
  'Welcome.md': `# Welcome to your notes

Notes are plain text in Markdown. They live on this device and on all your others.

- Link one note to another: [[Trips/Lake weekend|our weekend at the lake]].
- Plan with lists: [[Trips/Packing list]].
- Write formulas: [[学习/复利]].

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
}
