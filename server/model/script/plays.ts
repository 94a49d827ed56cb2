import { away, changed, desktop, files, full, permission } from './play-computer'
import { remember, remind } from './play-memory'
import { miniprogram } from './play-miniprog'
import { note } from './play-notes'
import { secret } from './play-secrets'
import { cut, long, markdown, math, preview, think } from './play-texts'
import { artifact, ask, job, pack, tools } from './play-tools'
import type { Scene, Step } from './scene'

interface Play {
  about: [english: string, chinese: string]
  /** The steps of one answer; asked again after each tool call. */
  play(scene: Scene): Step[]
  /** Listed only where the agent has this tool. */
  needs?: string
}

const FAILURES: Record<string, Step> = {
  credit: { fail: 'Monthly credit limit reached', status: 402, code: 'CREDIT_BUDGET_EXCEEDED' },
  quota: { fail: 'The provider has no capacity left', status: 503, code: 'MODEL_PROVIDER_QUOTA' },
  rate: { fail: 'Too many requests', status: 429, code: 'MODEL_PROVIDER_RATE_LIMIT' },
  filter: { fail: 'Content filtered', status: 400, code: 'CONTENT_FILTERED' },
}

const fail = ({ text, isChinese }: Scene): Step[] => {
  const kind = Object.keys(FAILURES).find((name) => text.includes(name))
  const failure = kind && FAILURES[kind]
  if (failure) return [failure]
  const beginning = isChinese ? '我先写一点，然后' : 'I will write a little and then'
  return [{ say: beginning }, { fail: 'The scripted model failed, as you asked.', status: 500 }]
}

export const PLAYS: Record<string, Play> = {
  markdown: { about: ['headings, lists, a table, code', '标题、列表、表格、代码'], play: markdown },
  math: { about: ['formulas', '公式'], play: math },
  preview: { about: ['SVG and HTML shown in place', '直接显示的 SVG 和 HTML'], play: preview },
  think: { about: ['reasoning before the answer', '先思考再回答'], play: think },
  tools: { about: ['several tools in a row', '连续使用几个工具'], play: tools },
  ask: { about: ['questions with options', '带选项的提问'], play: ask },
  secret: {
    about: ['an input box for a key; also `secret file`', '安全输入密钥；还可加 file'],
    play: secret,
    needs: 'secret.request',
  },
  artifact: { about: ['a delivered file', '交付一个文件'], play: artifact },
  pack: { about: ['a folder to look through', '可以翻看的文件夹'], play: pack },
  note: { about: ['a note of yours', '写一篇笔记'], play: note },
  job: { about: ['work in the background', '后台任务'], play: job, needs: 'task.start' },
  remember: {
    about: ['a fact that an orbel notes about you', '奥贝记下一件关于你的事'],
    play: remember,
    needs: 'memory.card.edit',
  },
  remind: {
    about: ['a reminder for later', '稍后提醒你'],
    play: remind,
    needs: 'reminder.set',
  },
  miniprogram: {
    about: ['a mini program, built for you', '为你做一个小程序'],
    play: miniprogram,
    needs: 'miniprog.guide',
  },
  long: {
    about: ['much text; `/play long 40` sets how much', '长文；`/play long 40` 指定段数'],
    play: long,
  },
  cut: { about: ['an answer cut off by its limit', '写到上限被截断的回答'], play: cut },
  error: {
    about: [
      'a failure; also `error credit`, `quota`, `rate`, `filter`',
      '出错；还可加 credit、quota、rate、filter',
    ],
    play: fail,
  },
  permission: {
    about: ['one request for permission after another', '依次请求各种许可'],
    play: permission,
    needs: 'shell.run',
  },
  desktop: {
    about: ['the cloud computer handed to you', '把云端电脑交给你操作'],
    play: desktop,
    needs: 'desktop.handoff',
  },
  files: { about: ['a file of every kind', '每种文件一个'], play: files, needs: 'desk.sample' },
  full: {
    about: ['the computer is busy for a while', '电脑忙碌一会儿'],
    play: full,
    needs: 'desk.occupy',
  },
  away: {
    about: ['the computer is offline for a while', '电脑离线一会儿'],
    play: away,
    needs: 'desk.leave',
  },
  changed: {
    about: ['somebody writes at the computer itself', '有人直接在电脑上写'],
    play: changed,
    needs: 'desk.write',
  },
}
