import { readFileSync } from 'node:fs'
import { findPlaces } from '../../miniprog/calls/known-places'
import type { Scene, Step } from './scene'

const FOLDER = 'miniprog/countdown'

const MANIFEST = {
  name: { en: 'Countdown', zh: '倒数日' },
  version: '1.0.0',
  description: {
    en: 'How many days until what you look forward to.',
    zh: '离期待的日子还有几天。',
  },
  pages: ['days'],
}

/** Builds the one program that a script can know by heart, the way any agent builds one. */
export function miniprogram(scene: Scene): Step[] {
  const { isChinese: zh, round } = scene
  if (!scene.has('miniprog.guide')) {
    const text = zh ? '小程序要在云端对话里做。' : 'Mini programs are built in cloud chats.'
    return [{ say: text }]
  }
  const opening = zh
    ? '我是脚本模型，只会做一个小程序：倒数日。先看一下指南。'
    : 'I am a script and know just one mini program by heart: a countdown to the days you look forward to. Let me look at the guide first.'
  const page = readFileSync(new URL('./countdown.html', import.meta.url), 'utf8')
  const steps: Step[][] = [
    [{ say: opening }, { call: 'miniprog.guide', with: {} }],
    [
      {
        call: 'vault.write',
        with: { path: `${FOLDER}/manifest.json`, content: JSON.stringify(MANIFEST, null, 2) },
      },
    ],
    [{ call: 'vault.write', with: { path: `${FOLDER}/pages/days.html`, content: page } }],
  ]
  const answer = zh
    ? '做好了：[打开倒数日](orbel://miniprog/countdown)。以后在「小程序」里也能找到它。'
    : 'It is ready: [open Countdown](orbel://miniprog/countdown). You also find it under “Mini programs”.'
  return steps[round] ?? [{ say: answer }]
}

const OPENING_HOURS = /opening hours of (.+?)\.?$|查一下(.+?)的开放时间/m

/** A question that tasks of the sample map ask; the script knows the places of that map. */
export function openingHours(scene: Scene): Step[] | undefined {
  const [, english, chinese] = OPENING_HOURS.exec(scene.text) ?? []
  const name = english ?? chinese
  if (!name) return undefined
  const { isChinese: zh, round, results } = scene
  const question = {
    id: 'when',
    prompt: zh ? '打算什么时候去？' : 'When do you want to go?',
    options: [
      { id: 'weekday', label: zh ? '工作日' : 'On a weekday' },
      { id: 'weekend', label: zh ? '周末' : 'At the weekend' },
    ],
  }
  const isContinued = /^Continue/.test(scene.text)
  if (!isContinued && round === 0 && scene.has('time.now')) return [{ call: 'time.now', with: {} }]
  if (!isContinued && round === 1 && scene.has('ask.user')) {
    return [{ call: 'ask.user', with: { questions: [question] } }]
  }
  const [place] = findPlaces(name)
  if (!place)
    return [{ say: zh ? `我不知道${name}几点开放。` : `I don't know when ${name} is open.` }]
  const isWeekend = results.some((result) => result.includes('weekend'))
  const hint = isWeekend
    ? zh
      ? '周末人多，最好一开门就去。'
      : 'Weekends are busy: be there when it opens.'
    : zh
      ? '工作日下午人最少。'
      : 'It is quietest on weekday afternoons.'
  return [
    { say: zh ? `${name}：${place.hours.zh}。${hint}` : `${name}: ${place.hours.en}. ${hint}` },
  ]
}
