import type { ImCapabilities } from '@/api/connectors/im-connectors'
import { asPlainObject, oneOf } from '@/foundation/values/json-values'
import { ApiError } from '../core/api-error'
import { readBody, requiredText } from '../core/request-body'
import type { ServerCore } from '../core/server-core'
import type { ChannelStore } from './channels'
import type { FeishuBots } from './feishu'
import { announceOtherSide, otherSideUrl } from './other-side-address'
import type { WechatBinding } from './wechat'

const BASE = '/api/client/orbels/:id/im'
const LEVELS = ['mention', 'addressed', 'proactive'] as const

/** Only what an app may decide about a channel. */
function capabilitiesOf(value: unknown): Partial<ImCapabilities> {
  const wanted = asPlainObject(value)
  const vault = oneOf(wanted?.vault, ['off', 'read', 'write'])
  const groupLevel = oneOf(wanted?.groupLevel, LEVELS)
  return {
    ...(vault && { vault }),
    ...(typeof wanted?.groups === 'boolean' && { groups: wanted.groups }),
    ...(groupLevel && { groupLevel }),
  }
}

export function registerMessengers(
  { signedIn }: ServerCore,
  channels: ChannelStore,
  wechat: WechatBinding,
  feishu: FeishuBots,
): void {
  signedIn.get(BASE, (c) => {
    const outlet = channels.of(c.var.account, c.req.param('id'))
    const { wechat: connector, groups } = outlet.channels
    return c.json({
      wechat: { enabled: true, connector },
      feishu: { enabled: true, connector: feishu.connectorOf(outlet), groups },
    })
  })

  signedIn.post(`${BASE}/wechat/login`, (c) => {
    const outlet = channels.of(c.var.account, c.req.param('id'))
    announceOtherSide(c, outlet)
    return c.json({ login: wechat.start(outlet, otherSideUrl(c, outlet)) })
  })

  signedIn.get(`${BASE}/wechat/login/:loginId`, async (c) => {
    const outlet = channels.of(c.var.account, c.req.param('id'))
    return c.json({ login: await wechat.poll(outlet, c.req.param('loginId')) })
  })

  signedIn.post(`${BASE}/wechat/login/:loginId`, async (c) => {
    const outlet = channels.of(c.var.account, c.req.param('id'))
    const digits = requiredText(await readBody(c), 'code').trim()
    return c.json({ login: wechat.enterDigits(outlet, c.req.param('loginId'), digits) })
  })

  // The secret is checked and forgotten: no Feishu is there to sign in to.
  signedIn.post(`${BASE}/feishu`, async (c) => {
    const outlet = channels.of(c.var.account, c.req.param('id'))
    const body = await readBody(c)
    requiredText(body, 'appSecret')
    const connector = feishu.connect(outlet, requiredText(body, 'appId').trim())
    announceOtherSide(c, outlet)
    return c.json({ connector })
  })

  signedIn.post(`${BASE}/feishu/bind-code`, (c) => {
    const outlet = channels.of(c.var.account, c.req.param('id'))
    return c.json({ connector: feishu.renewBindCode(outlet) })
  })

  signedIn.patch(`${BASE}/feishu/groups/:chatId`, async (c) => {
    const outlet = channels.of(c.var.account, c.req.param('id'))
    const { enabled, level } = await readBody(c)
    const patch = {
      ...(typeof enabled === 'boolean' && { enabled }),
      ...(level !== undefined && { level: oneOf(level, LEVELS) ?? null }),
    }
    return c.json({ groups: feishu.changeGroup(outlet, c.req.param('chatId'), patch) })
  })

  for (const kind of ['wechat', 'feishu'] as const) {
    signedIn.patch(`${BASE}/${kind}`, async (c) => {
      const { channels: state, save } = channels.of(c.var.account, c.req.param('id'))
      const connector = state[kind]
      if (!connector) throw new ApiError(404, 'There is no such connection', 'CONNECTOR_NOT_FOUND')
      Object.assign(connector.capabilities, capabilitiesOf((await readBody(c)).capabilities))
      save()
      return c.json({ connector })
    })

    signedIn.delete(`${BASE}/${kind}`, (c) => {
      const { channels: state, save } = channels.of(c.var.account, c.req.param('id'))
      state[kind] = null
      if (kind === 'feishu') state.groups = []
      save()
      return c.json({})
    })
  }
}
