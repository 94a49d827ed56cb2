import type { Scene, Step } from './scene'

const MARKDOWN = `## A weekend in the hills

Here is a plan for **two days** with *little* packing:

1. Take the early train and leave the bags at the station.
2. Walk the ridge path (about 9 km).
   - Water at the chapel
   - The best view is at the second cairn
3. Dinner at the inn, then an early night.

| Day | Distance | Climb | Weather |
| --- | ---: | ---: | :---: |
| Saturday | 9 km | 420 m | ☀️ |
| Sunday | 6 km | 180 m | 🌤 |

> Pack light: what you carry is what you enjoy less.

Your packing list as code, ready to copy:

\`\`\`json
{ "water": "1.5 l", "layers": 2, "map": true }
\`\`\`

- [x] Book the inn
- [ ] Charge the headlamp

More about the region is on [this page](https://example.com/hills).`

const MARKDOWN_ZH = `## 周末进山计划

这是一份**轻装**两日行程：

1. 坐早班火车，行李寄存在车站。
2. 走山脊步道（约 9 公里）。
   - 小教堂处可以补水
   - 第二个石堆视野最好
3. 在客栈吃晚饭，早点休息。

| 日期 | 路程 | 爬升 | 天气 |
| --- | ---: | ---: | :---: |
| 周六 | 9 公里 | 420 米 | ☀️ |
| 周日 | 6 公里 | 180 米 | 🌤 |

> 背得越少，走得越开心。

装备清单，可以直接复制：

\`\`\`json
{ "水": "1.5 升", "衣物": 2, "地图": true }
\`\`\`

- [x] 订好客栈
- [ ] 给头灯充电

更多介绍见[这个页面](https://example.com/hills)。`

const MATH = `A loan of $P$ with monthly rate $r$ over $n$ months costs each month

$$
M = P \\cdot \\frac{r(1+r)^n}{(1+r)^n - 1}
$$

For $P = 12\\,000$, $r = 0.004$ and $n = 36$ that gives $M \\approx 358.57$, so the interest is

\\[ 36 \\cdot 358.57 - 12\\,000 \\approx 909 \\]`

const MATH_ZH = `贷款 $P$ 元、月利率 $r$、共 $n$ 个月，每月还款为

$$
M = P \\cdot \\frac{r(1+r)^n}{(1+r)^n - 1}
$$

当 $P = 12\\,000$、$r = 0.004$、$n = 36$ 时，$M \\approx 358.57$，总利息为

\\[ 36 \\cdot 358.57 - 12\\,000 \\approx 909 \\]`

const clockAndButton = (
  zh: boolean,
) => `${zh ? '一个用 SVG 画的小时钟：' : 'A small clock face, drawn as SVG:'}

\`\`\`svg
<svg xmlns="http://www.w3.org/2000/svg" viewBox="0 0 120 120">
  <circle cx="60" cy="60" r="54" fill="#f6f1e7" stroke="#2f4858" stroke-width="4"/>
  <path d="M60 60V28M60 60l22 14" stroke="#2f4858" stroke-width="5" stroke-linecap="round"/>
</svg>
\`\`\`

${zh ? '一个会数点击次数的网页：' : 'And a page that counts your taps:'}

\`\`\`html
<body style="display: grid; place-items: center; min-height: 90vh">
<button style="padding: 1em 2em; font-size: 1.1em" onclick="this.textContent = ++count">${zh ? '点我' : 'Tap me'}</button>
<script>let count = 0</script>
\`\`\``

const THOUGHTS = `The user wants to see how reasoning looks. First I restate the question, then I weigh two ways to answer it.

A long answer would show more, but a short one is easier to read on a phone. The short one wins.`

const THOUGHTS_ZH = `用户想看看思考过程是什么样子。先复述问题，再权衡两种回答方式。

长回答内容更多，但在手机上短回答更好读。选短的。`

const PARAGRAPH =
  'The path follows the river for a while, crosses it on a narrow footbridge and then climbs through an old beech wood. In autumn the ground is covered with leaves, and the only sound is the water far below.'
const PARAGRAPH_ZH =
  '小路先沿着河走一段，经过一座窄窄的木桥，然后穿过一片老山毛榉林往上爬。秋天满地都是落叶，只听得见远处山下的水声。'

export const markdown = (scene: Scene): Step[] => [
  { say: scene.isChinese ? MARKDOWN_ZH : MARKDOWN },
]

export const math = (scene: Scene): Step[] => [{ say: scene.isChinese ? MATH_ZH : MATH }]

export const preview = ({ isChinese }: Scene): Step[] => [{ say: clockAndButton(isChinese) }]

export const think = (scene: Scene): Step[] => [
  { think: scene.isChinese ? THOUGHTS_ZH : THOUGHTS },
  { say: scene.isChinese ? '想好了：短一点更好。' : 'Done thinking: shorter is better.' },
]

/** `/play long 40` writes forty paragraphs. */
export function long(scene: Scene): Step[] {
  const count = Math.min(Number(scene.text.match(/\d+/)?.[0] ?? 12), 2000)
  const paragraph = scene.isChinese ? PARAGRAPH_ZH : PARAGRAPH
  const numbered = Array.from({ length: count }, (_, index) => `**${index + 1}.** ${paragraph}`)
  return [{ say: numbered.join('\n\n') }]
}

export const cut = (scene: Scene): Step[] =>
  scene.round > 0
    ? goOn(scene)
    : [{ say: scene.isChinese ? PARAGRAPH_ZH : PARAGRAPH }, { cutOff: true }]

/** The rest of an answer that was cut off. */
export const goOn = (scene: Scene): Step[] => [
  { say: scene.isChinese ? '走到山顶，就到了。' : 'At the top it opens up, and you are there.' },
]
