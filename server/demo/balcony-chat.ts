import type { DemoChat } from './demo-chat'

const BALCONY = `<svg xmlns="http://www.w3.org/2000/svg" viewBox="0 0 480 320" font-family="sans-serif" font-size="18">
  <rect width="480" height="320" fill="#fbf8f1"/>
  <rect x="60" y="70" width="360" height="170" fill="#e9e2d3" stroke="#6b5d4a" stroke-width="4"/>
  <path d="M60 240h360" stroke="#2f4858" stroke-width="10"/>
  <circle cx="420" cy="42" r="22" fill="#f3b562"/>
  <path d="M396 66l-40 40" stroke="#f3b562" stroke-width="4" stroke-dasharray="8 8"/>
  <text x="190" y="162" fill="#6b5d4a">3.2 m × 1.2 m</text>
  <text x="200" y="284" fill="#2f4858">栏杆 · 朝南</text>
  <text x="72" y="100" fill="#6b5d4a">门</text>
</svg>
`

export const balconyChat: DemoChat = {
  title: '阳台种点什么',
  hoursAgo: 50,
  messages: [
    {
      role: 'user',
      content: '这是我家阳台，朝南，夏天很晒。我经常出差，想种点能吃的，别太娇气。',
      drawing: { fileName: '阳台.svg', svg: BALCONY },
    },
    {
      role: 'assistant',
      content: `朝南又少人照顾，选**耐旱的香草**最省心，栏杆边再放一盆小番茄。

| 植物 | 浇水 | 收获 | 放在哪里 |
| --- | --- | --- | --- |
| 迷迭香 | 每周一次 | 全年 | 栏杆边，最晒的地方 |
| 百里香 | 每周一次 | 春到秋 | 栏杆边 |
| 小番茄 | 两天一次 | 7–9 月 | 靠门，下午有点阴 |
| 小葱 | 三天一次 | 剪了再长 | 门边，随手能剪 |

出差前这样做：

1. 浇透水，花盆移到门边的阴凉处。
2. 番茄盆里插一个**倒置的水瓶**，能撑四五天。
3. 土面铺一层碎树皮，水分散得慢一些。`,
      reaction: '👍',
    },
    { role: 'user', content: '番茄要多大的盆？' },
    {
      role: 'assistant',
      content: '直径 **30 厘米**、深 **30 厘米**以上，一盆一株。盆太小，夏天半天就干透了。',
    },
  ],
}
