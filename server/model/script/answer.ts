import { miniprogram, openingHours } from './play-miniprog'
import { notesWish } from './play-notes'
import { goOn } from './play-texts'
import { PLAYS } from './plays'
import type { Scene, Step } from './scene'

const COMMAND = /^\/play\b\s*(\S*)/i

const playList = ({ isChinese, has }: Scene) =>
  Object.entries(PLAYS)
    .filter(([, { needs }]) => !needs || has(needs))
    .map(([name, { about }]) => `- \`/play ${name}\` – ${about[isChinese ? 1 : 0]}`)
    .join('\n')

function listPlays(scene: Scene): Step[] {
  const list = playList(scene)
  const { isChinese } = scene
  const text = isChinese
    ? `我可以演示这些内容，后面加上 \`slow\` 会放慢：\n\n${list}`
    : `I can play these; add \`slow\` to watch one at leisure:\n\n${list}`
  return [{ say: text }]
}

/** An honest answer to anything: this is a script and understands nothing. */
function introduce({ isChinese, userMessages, images }: Scene): Step[] {
  if (images > 0) {
    const text = isChinese
      ? '图片收到了，不过我只是脚本模型，看不了图。'
      : 'Your picture arrived, but I am only a script and cannot look at it.'
    return [{ say: text }]
  }
  if (userMessages > 1) {
    const text = isChinese
      ? '我还是那个按脚本回答的内置模型，读不懂你的话。发送 `/play` 看看我能演示什么。'
      : 'I am still the built-in scripted model and cannot make sense of your words. Send `/play` to see what I can show you.'
    return [{ say: text }]
  }
  const text = isChinese
    ? `你好！我是 Orbel 本地服务器内置的**脚本模型**：我只会照着脚本回答，并不理解你写的内容。

- 发送 \`/play\`，看看我能演示什么。
- 想要真正的回答，请在启动前设置 \`ORBEL_LLM_URL\`、\`ORBEL_LLM_KEY\` 和 \`ORBEL_LLM_MODEL\`，指向任何兼容 OpenAI 的接口。`
    : `Hello! I am the **scripted model** built into the local Orbel server: I answer by rote and do not understand what you write.

- Send \`/play\` to see what I can show you.
- For real answers, set \`ORBEL_LLM_URL\`, \`ORBEL_LLM_KEY\` and \`ORBEL_LLM_MODEL\` before the start, naming any OpenAI-compatible endpoint.`
  return [{ say: text }]
}

/** What the model mutters when it is told to try hard. */
export const ponder = ({ isChinese }: Scene): Step[] => [
  {
    think: isChinese
      ? '用户要我多想一想。脚本里没有更多可想的。'
      : 'I am to think hard. The script has nothing more to think about.',
  },
]

/** The few things that people ask for in their own words and get. */
function knownWish(scene: Scene): Step[] | undefined {
  const wantsProgram = /mini program|小程序/i.test(scene.text) && scene.has('miniprog.guide')
  return openingHours(scene) ?? notesWish(scene) ?? (wantsProgram ? miniprogram(scene) : undefined)
}

export function answer(scene: Scene): Step[] {
  if (/^(继续|continue)\W*$/iu.test(scene.text)) return goOn(scene)
  const command = COMMAND.exec(scene.text)
  if (!command) return knownWish(scene) ?? introduce(scene)
  const play = PLAYS[command[1]?.toLowerCase() ?? '']
  return play ? play.play(scene) : listPlays(scene)
}
