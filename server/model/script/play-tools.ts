import type { Scene, Step } from './scene'

export const REPORT = `# Trip report

| Stage | km | Time |
| --- | ---: | ---: |
| Station to chapel | 3.5 | 1 h 05 |
| Chapel to inn | 5.5 | 1 h 50 |

Both stages are well marked. Take water for the second one.
`
export const REPORT_ZH = `# 行程报告

| 路段 | 公里 | 用时 |
| --- | ---: | ---: |
| 车站 → 小教堂 | 3.5 | 1 小时 05 分 |
| 小教堂 → 客栈 | 5.5 | 1 小时 50 分 |

两段路标都很清楚，第二段记得带水。
`

const COVER = `<svg xmlns="http://www.w3.org/2000/svg" viewBox="0 0 320 200">
  <rect width="320" height="200" fill="#dfe9ee"/>
  <circle cx="236" cy="58" r="24" fill="#f3b562"/>
  <path d="M0 200L96 78l58 70 46-52 120 104z" fill="#2f4858"/>
</svg>
`

/** Cloud chats keep delivered files; in local chats the phone writes them itself. */
const isCloud = (scene: Scene) => scene.has('workspace.write')

const writeFile = (scene: Scene, path: string, content: string): Step =>
  isCloud(scene)
    ? { call: 'workspace.write', with: { path, content } }
    : { call: 'file_write', with: { path, content, isVault: false } }

/** Uses one tool after another and tells what came out. */
export function tools(scene: Scene): Step[] {
  const zh = scene.isChinese
  const calls: Step[] = [
    { call: 'time.now', with: {} },
    { call: 'math.calculate', with: { expression: '(3.5 + 5.5) / 2.9' } },
    writeFile(scene, 'trip/report.md', zh ? REPORT_ZH : REPORT),
  ].filter((step) => !('call' in step) || scene.has(step.call))
  const next = calls[scene.round]
  if (next) {
    const opening = zh ? '我先查一下时间，再算一下速度。' : 'Let me check the time and do the sums.'
    return scene.round === 0 ? [{ say: opening }, next] : [next]
  }
  const results = scene.results.map((result) => `> ${result.split('\n')[0]}`).join('\n>\n')
  return [
    {
      say: zh
        ? `都办好了，工具的回答是：\n\n${results}`
        : `All done. The tools answered:\n\n${results}`,
    },
  ]
}

export function artifact(scene: Scene): Step[] {
  const zh = scene.isChinese
  if (scene.round === 0) return [writeFile(scene, 'trip/report.md', zh ? REPORT_ZH : REPORT)]
  const link = isCloud(scene)
    ? '[report.md](artifact:/workspace/trip/report.md)'
    : '`trip/report.md`'
  return [{ say: zh ? `报告写好了：\n\n${link}` : `The report is ready:\n\n${link}` }]
}

/** A folder of files with an index that describes them. */
export function pack(scene: Scene): Step[] {
  const zh = scene.isChinese
  const index = `---
spec: 1
kind: artboard
title: ${zh ? '山野明信片' : 'Postcards from the hills'}
summary: ${zh ? '两张草图，等你的意见' : 'Two sketches for your review'}
cover: 01-dawn.svg
layout: gallery
---
${zh ? '先看清晨，再看黄昏。' : 'Dawn first, then dusk.'}
`
  const files = [
    writeFile(scene, 'postcards/01-dawn.svg', COVER),
    writeFile(scene, 'postcards/01-dawn.md', zh ? '清晨的山脊。' : 'The ridge at dawn.'),
    writeFile(scene, 'postcards/02-dusk.svg', COVER.replace('#dfe9ee', '#3d2f4f')),
    writeFile(scene, 'postcards/_index.md', index),
  ]
  const next = files[scene.round]
  if (next) return [next]
  const link = isCloud(scene) ? '[postcards](artifact:/workspace/postcards)' : '`postcards/`'
  return [
    { say: zh ? `明信片草图在这里：\n\n${link}` : `The postcard sketches are here:\n\n${link}` },
  ]
}

export function ask(scene: Scene): Step[] {
  const zh = scene.isChinese
  const option = (id: string, en: string, chinese: string) => ({ id, label: zh ? chinese : en })
  const questions = [
    {
      id: 'route',
      prompt: zh ? '走哪条路？' : 'Which route shall we take?',
      options: [
        option('ridge', 'The ridge path', '山脊步道'),
        option('river', 'Along the river', '沿着河走'),
      ],
    },
    {
      id: 'extras',
      prompt: zh ? '还要安排什么？' : 'What else should I plan?',
      allowMultiple: true,
      allowOther: true,
      options: [
        option('lunch', 'A packed lunch', '带午饭'),
        option('swim', 'A swim in the lake', '湖里游泳'),
        option('photos', 'Time for photos', '留时间拍照'),
      ],
    },
  ]
  if (scene.round === 0) {
    return [
      { say: zh ? '有两件事要你来定。' : 'Two things are for you to decide.' },
      { call: 'ask.user', with: { questions } },
    ]
  }
  const answer = scene.results.at(-1) ?? ''
  if (answer.includes('User cancelled')) {
    return [{ say: zh ? '好的，那就由我来定。' : 'All right, then I decide.' }]
  }
  const chosen = questions
    .flatMap(({ options }) => options)
    .filter(({ id }) => answer.includes(id))
    .map(({ label }) => `- ${label}`)
    .join('\n')
  return [
    { say: zh ? `明白了，就这么安排：\n\n${chosen}` : `Got it. This is the plan:\n\n${chosen}` },
  ]
}

/** Starts work that goes on after the reply; `/play job pack` waits for a review at its end. */
export function job(scene: Scene): Step[] {
  const zh = scene.isChinese
  if (!scene.has('task.start')) {
    return [
      {
        say: zh
          ? '后台任务需要云端对话，并且奥贝要有这项能力。'
          : 'Background tasks need a cloud chat, with an orbel that may start them.',
      },
    ]
  }
  if (scene.round === 0) {
    const isPack = scene.text.includes('pack')
    const report = zh ? '整理行程报告' : 'Write up the trip report'
    const postcards = zh ? '画几张明信片' : 'Sketch some postcards'
    const work = {
      summary: isPack ? postcards : report,
      // The task hears no more than this, and answers in its language.
      instructions: `/play ${isPack ? 'pack' : 'tools'}${zh ? ' 中文' : ''}`,
    }
    return [{ call: 'task.start', with: work }]
  }
  const text = zh
    ? '任务已在后台开始，做完后我会在这里告诉你。'
    : 'The task runs in the background now. I will post the result here when it is done.'
  return [{ say: text }]
}
