import { asText } from '@/foundation/values/json-values'
import { ApiError } from '../core/api-error'
import type { ServerCore } from '../core/server-core'
import { OrbelStore } from '../orbels/orbel-store'
import { hasToolInChannel } from './channel-tools'
import { ChannelStore, type Outlet } from './channels'
import { FeishuBots } from './feishu'
import { registerMessengers } from './im-routes'
import { otherSidePage } from './other-side-page'
import { PaperclipBoards } from './paperclip'
import { registerPaperclip } from './paperclip-routes'
import type { StoredPaperclip } from './paperclip-rules'
import { WechatBinding } from './wechat'

const OTHER_SIDE = '/api/other-side/:key'

/** The messengers and boards that orbels are connected to, with a page that plays their side. */
export function registerConnectors(core: ServerCore): void {
  const channels = new ChannelStore(core, new OrbelStore(core))
  const wechat = new WechatBinding(channels)
  const feishu = new FeishuBots(channels, core.settings.modelPace)
  const boards = new PaperclipBoards(channels)
  registerMessengers(core, channels, wechat, feishu)
  registerPaperclip(core, channels, boards)
  core.toolRules.push(
    (toolName, chat) => !chat.lane || hasToolInChannel(toolName, chat, channels.around(chat)),
  )

  const outletOf = (key: string): Outlet => {
    const outlet = channels.find((known) => known.key === key)
    if (outlet) return outlet
    throw new ApiError(404, 'Nobody is connected here')
  }

  core.open.get(OTHER_SIDE, (c) => {
    const outlet = outletOf(c.req.param('key'))
    return c.html(otherSidePage(outlet, wechat.openAttempt(outlet.orbel.id)))
  })

  core.open.post(OTHER_SIDE, async (c) => {
    const outlet = outletOf(c.req.param('key'))
    const form = await c.req.parseBody()
    const act = asText(form.act) ?? ''
    const text = asText(form.text)?.trim() ?? ''
    if (form.role === 'wechat') wechat.play(outlet, act, text)
    else if (form.role === 'feishu') feishu.play(outlet, act, text)
    else playBoard(boards, outlet, act, text)
    return c.redirect(c.req.url, 303)
  })
}

function playBoard(boards: PaperclipBoards, outlet: Outlet, act: string, text: string): void {
  const paperclip = boards.get(outlet)
  if (act === 'wake') {
    if (text) boards.wake(outlet, { issue: text })
  } else if (act === 'toggle') paperclip.isDown = !paperclip.isDown
  else paperclip.verdict = act as StoredPaperclip['verdict']
  outlet.save()
}
