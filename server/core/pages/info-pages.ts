import type { OpenRoutes } from '../server-core'

interface InfoPage {
  title: string
  text: string
}

/** The pages of the service's website that the app opens. Path → English and Chinese. */
const PAGES: Record<string, [english: InfoPage, chinese: InfoPage]> = {
  '/terms': [
    {
      title: 'User Agreement',
      text: 'This is a local Orbel server for developing the app. It makes no agreement with you; the real service shows its own here.',
    },
    {
      title: '用户协议',
      text: '这是用于开发应用的本地 Orbel 服务器，不与你订立任何协议；正式服务会在这里显示它的协议。',
    },
  ],
  '/privacy': [
    {
      title: 'Privacy Policy',
      text: 'Everything you enter stays in a folder on this computer. Only if a model endpoint is set do your chats go there.',
    },
    {
      title: '隐私政策',
      text: '你输入的一切都保存在这台电脑的文件夹里。只有设置了模型接口时，对话才会发送到那里。',
    },
  ],
  '/forgot-password': [
    {
      title: 'Forgot your password?',
      text: 'The demo accounts and their password are shown where the server was started. For an account of your own, sign in with an SMS code instead.',
    },
    {
      title: '忘记密码？',
      text: '演示账号和密码显示在启动服务器的终端里。自己注册的账号可以改用短信验证码登录。',
    },
  ],
  '/complaint': [
    { title: 'Complaints', text: 'Nobody reads complaints on a local server.' },
    { title: '投诉', text: '本地服务器上没有人处理投诉。' },
  ],
}

function render({ title, text }: InfoPage, lang: string): string {
  return `<!doctype html>
<html lang="${lang}">
<meta charset="utf-8">
<meta name="viewport" content="width=device-width, initial-scale=1">
<title>${title}</title>
<style>
  :root { color-scheme: light dark; font: 17px/1.6 system-ui, sans-serif }
  body { max-width: 34em; margin: 12vh auto; padding: 0 24px }
</style>
<h1>${title}</h1>
<p>${text}</p>
`
}

export const isInfoPage = (path: string) => path.replace(/\/en$|\?.*/g, '') in PAGES

export function serveInfoPages(app: OpenRoutes): void {
  for (const [path, [english, chinese]] of Object.entries(PAGES)) {
    app.get(`${path}/en`, (c) => c.html(render(english, 'en')))
    // The app asks for the English form of the legal pages by its path, for the others by header.
    const isLegal = path === '/terms' || path === '/privacy'
    app.get(path, (c) => {
      const isChinese = isLegal || c.req.header('accept-language')?.startsWith('zh')
      return c.html(isChinese ? render(chinese, 'zh') : render(english, 'en'))
    })
  }
}
