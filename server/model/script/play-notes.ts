import { REPORT, REPORT_ZH } from './play-tools'
import type { Scene, Step } from './scene'

/** In the cloud the server adds the note; the agent of a phone asks its user first. */
const writeNote = (scene: Scene, path: string, content: string): Step =>
  scene.has('vault.write')
    ? { call: 'vault.write', with: { path, content } }
    : { call: 'file_write', with: { path, content, isVault: true } }

const hasFailed = ({ results }: Scene) => results.some((result) => result.includes('Error:'))

export function note(scene: Scene): Step[] {
  const zh = scene.isChinese
  const path = 'notes/trip-report.md'
  if (scene.round === 0) return [writeNote(scene, path, zh ? REPORT_ZH : REPORT)]
  if (hasFailed(scene)) return [{ say: leftAlone(scene) }]
  return [
    {
      say: zh ? `已存为笔记：[[${path}|行程报告]]` : `Saved as a note: [[${path}|Trip report]]`,
    },
  ]
}

function leftAlone({ isChinese: zh, has, results }: Scene): string {
  const isTaken = results.some((result) => result.includes('There is a note of this name'))
  if (isTaken || has('vault.write'))
    return zh ? '这篇笔记已经有了。' : 'You have this note already.'
  return zh ? '好的，我没有写入笔记。' : 'All right, I left your notes alone.'
}

const MINUTES =
  /^Draft a meeting summary in my Notes:\s*(.*)$|^在我的笔记里写一份会议纪要：\s*(.*)$/su
const SEARCH = /^Search my Notes for:\s*(.+)$|^在我的笔记里搜索：\s*(.+)$/su

/** What a new chat offers to ask for, as far as a script can do it. */
export function notesWish(scene: Scene): Step[] | undefined {
  const minutes = MINUTES.exec(scene.text)
  if (minutes) return minutesOf(scene, (minutes[1] ?? minutes[2] ?? '').trim())
  const [, english, chinese] = SEARCH.exec(scene.text) ?? []
  const words = english ?? chinese
  return words ? search(scene, words.trim()) : undefined
}

/** Puts the user's own words into a note that is laid out for the rest. */
function minutesOf(scene: Scene, words: string): Step[] {
  const zh = scene.isChinese
  const topic = words
    .replace(/[^\p{L}\p{N} ]+/gu, ' ')
    .replace(/\s+/g, ' ')
    .trim()
  const title = topic.slice(0, zh ? 16 : 40).trim() || (zh ? '会议纪要' : 'Meeting')
  const path = `Inbox/${title}.md`
  if (scene.round === 0) {
    const sections = zh ? ['决定', '待办'] : ['Decided', 'To do']
    const content = `# ${title}\n\n${words}\n\n## ${sections[0]}\n\n## ${sections[1]}\n`
    const opening = zh
      ? '我只是脚本，不会总结；我把你的话原样放进一篇纪要。'
      : 'I am a script and cannot sum things up, so I put your words into a note as they are.'
    return [{ say: opening }, writeNote(scene, path, content)]
  }
  if (hasFailed(scene)) return [{ say: leftAlone(scene) }]
  return [{ say: zh ? `写好了：[[${path}|${title}]]` : `Here it is: [[${path}|${title}]]` }]
}

/** Looks at the names of the notes. */
function search(scene: Scene, words: string): Step[] {
  const zh = scene.isChinese
  if (!scene.has('file_list')) {
    const text = zh
      ? '我只是脚本，只会查找这台设备上的笔记。请新建对话并关掉「云端聊天」，再让我找。'
      : 'I am a script and only look through the notes on your device. Ask me again in a new chat with “Cloud chat” switched off.'
    return [{ say: text }]
  }
  if (scene.round === 0) return [{ call: 'file_list', with: { isVault: true } }]
  if (hasFailed(scene)) return [{ say: leftAlone(scene) }]
  const found = (scene.results.at(-1) ?? '')
    .split('\n')
    .filter((path) => path.endsWith('.md') && path.toLowerCase().includes(words.toLowerCase()))
    .slice(0, 10)
  if (found.length === 0) {
    return [
      { say: zh ? `没有名称里带「${words}」的笔记。` : `No note has “${words}” in its name.` },
    ]
  }
  const list = found.map((path) => `- [[${path}]]`).join('\n')
  return [{ say: zh ? `名称里带「${words}」的笔记：\n\n${list}` : `Notes named so:\n\n${list}` }]
}
