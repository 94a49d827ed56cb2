import type { Scene } from './scene'
import type { Step } from './steps'

/** What only the agent on the user's own computer can show. */

const ELSEWHERE: [string, string] = [
  'That happens only in chats with your computer.',
  '这个只有在和电脑的对话里才有。',
]

const say = ({ isChinese }: Scene, english: string, chinese: string): Step => ({
  say: isChinese ? chinese : english,
})

/** Asks for one thing after another, and tells what was allowed. */
export function permission(scene: Scene): Step[] {
  if (!scene.has('shell.run')) return [say(scene, ...ELSEWHERE)]
  const report = scene.isChinese ? '# 行程\n\n周六 8:40 出发。\n' : '# Trip\n\nSaturday, 8:40.\n'
  const requests: Step[] = [
    {
      call: 'file_write',
      with: {
        path: '/Users/mei/Documents/report.md',
        content: report,
        description: 'Save the report',
      },
    },
    { call: 'file_write', with: { path: 'trips/report.md', content: report, isVault: true } },
    { call: 'web_fetch', with: { host: 'weather.example.com', port: 8443 } },
    {
      call: 'shell.run',
      with: {
        command: 'npm run build -- --mode trip',
        prefix: 'npm run',
        justification: scene.isChinese ? '生成可以打印的版本' : 'Make the version for printing',
      },
    },
  ]
  const next = requests[scene.round]
  if (next) return [next]
  const results = scene.results.map((result) => `> ${result.split('\n')[0]}`).join('\n>\n')
  return [say(scene, `This is what you let me do:\n\n${results}`, `你允许我做的事：\n\n${results}`)]
}

const withTool =
  (call: string, args: Record<string, unknown>, english: string, chinese: string) =>
  (scene: Scene): Step[] => {
    if (!scene.has(call)) return [say(scene, ...ELSEWHERE)]
    return scene.round === 0 ? [{ call, with: args }] : [say(scene, english, chinese)]
  }

export const files = withTool(
  'desk.sample',
  {},
  'Here is one file of every kind.',
  '每种文件各一个，都在这里。',
)

export const full = withTool(
  'desk.occupy',
  { seconds: 10 },
  'Other tasks keep this computer busy for ten seconds. Write on: your message waits.',
  '接下来十秒，这台电脑忙着别的任务。你可以继续写，消息会排队。',
)

export const away = withTool(
  'desk.leave',
  { seconds: 10 },
  'You read this later than I wrote it: the computer was offline for ten seconds.',
  '你看到这句话比我写下它要晚：电脑刚才离线了十秒。',
)

export const changed = withTool(
  'desk.write',
  { text: '…' },
  'Somebody has just written at the computer itself, so your next message is held back once.',
  '刚才有人直接在电脑上写了一句，所以你的下一条消息会先被拦下一次。',
)
