import type { Scene, Step } from './scene'

/** An input box for a key; `/play secret file` offers to take the key from a file. */
export function secret(scene: Scene): Step[] {
  const zh = scene.isChinese
  if (!scene.has('secret.request')) {
    const text = zh
      ? '安全输入框只有云端对话才有。'
      : 'Secure input boxes need a cloud chat, with an orbel that may ask for keys.'
    return [{ say: text }]
  }
  const about = {
    name: 'WEATHER_API_KEY',
    label: zh ? '天气服务密钥' : 'Weather service key',
    description: zh ? '用来查询行程中的天气' : 'For the forecast of your trip',
  }
  const path = 'keys/weather.txt'
  const steps: Step[] = scene.text.includes('file')
    ? [
        { call: 'workspace.write', with: { path, content: 'wx-4f81c2a97be04d53' } },
        { call: 'secret.import', with: { ...about, path } },
      ]
    : [{ call: 'secret.request', with: about }]
  const next = steps[scene.round]
  if (next) return [next]
  const text = zh
    ? '我需要一把密钥。请用下面的卡片保存，我看不到它的内容。'
    : 'I need a key. Save it with the card below; I never see its value.'
  return [{ say: text }]
}
