import type { Scene, Step } from './scene'

/** What agents can show that have a computer: the user's own, or the one in the cloud. */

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

/** Hands the computer in the cloud to the user. */
export function desktop(scene: Scene): Step[] {
  if (!scene.has('desktop.handoff')) {
    return [
      say(
        scene,
        'Only cloud chats have a computer to hand over.',
        '只有云端对话才有可以交给你的电脑。',
      ),
    ]
  }
  if (scene.round > 0) {
    const results = scene.results.join('\n')
    return [say(scene, `Thank you. ${results}`, `谢谢！${results}`)]
  }
  const request = scene.isChinese
    ? { reason: '登录订票网站', instructions: '账号只有你知道。登录后点「我已完成」，我接着订票。' }
    : {
        reason: 'Sign in to the ticket site',
        instructions:
          'Only you know the account. When you are done, say so here, and I go on with the booking.',
      }
  return [{ call: 'desktop.handoff', with: request }]
}
