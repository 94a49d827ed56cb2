import type { Scene, Step } from './scene'

const onlyInCloudChats = (zh: boolean): Step[] => [
  { say: zh ? '只有云端对话才有这个。' : 'Only chats in the cloud have this.' },
]

/** Notes two things; the reply offers to take them back. */
export function remember(scene: Scene): Step[] {
  const zh = scene.isChinese
  if (!scene.has('memory.card.edit')) return onlyInCloudChats(zh)
  const notes = [
    { block: 'peer', content: zh ? '周六早上去爬山' : 'Goes hiking on Saturday mornings' },
    { block: 'agreement', content: zh ? '每周五提醒看天气' : 'Look at the weather every Friday' },
  ]
  const next = notes[scene.round]
  if (next) return [{ call: 'memory.card.edit', with: next }]
  return [{ say: zh ? '记下了。' : 'Noted.' }]
}

/** `/play remind now` does it at once. */
export function remind(scene: Scene): Step[] {
  const zh = scene.isChinese
  if (!scene.has('reminder.set')) return onlyInCloudChats(zh)
  const isNow = scene.text.includes('now')
  if (scene.round === 0) {
    const inASecond = { type: 'once', runAt: new Date(Date.now() + 1000).toISOString() }
    const reminder = {
      name: zh ? '喝水' : 'Drink some water',
      text: zh ? '该喝水了。' : 'Time for a glass of water.',
      schedule: isNow ? inASecond : { type: 'interval', everyMinutes: 60 },
    }
    return [{ call: 'reminder.set', with: reminder }]
  }
  const promise = zh ? '好的，我每小时提醒你一次。' : 'All right, I will remind you every hour.'
  return [{ say: isNow ? (zh ? '马上。' : 'Right away.') : promise }]
}
