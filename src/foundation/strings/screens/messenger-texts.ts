import type { TextTable } from '../text-table'

/** Chatting with an orbel from WeChat and Feishu. */
export const MESSENGER_TEXTS = {
  'im.channel.wechat': ['WeChat', '微信'],
  'im.channel.feishu': ['Feishu', '飞书'],

  'im.load_failed': [
    "WeChat and Feishu can't be shown. {detail}",
    '微信和飞书暂时无法显示。{detail}',
  ],
  'im.wechat.nav': ['WeChat', '微信'],
  'im.wechat.title': ['WeChat', '微信'],
  'im.wechat.intro': [
    'Scan with your WeChat to chat with {name} there and send it files. Only you can talk to it. It acts as you and reads your memory without changing it; the chats enter its memory at its next nap.',
    '用你的微信扫码，就能在微信里和「{name}」聊天、发文件。只有你能和它对话。它以你的身份行事，可以读取你的记忆但不会修改；聊天内容会在下次小憩时进入它的记忆。',
  ],
  'im.wechat.disabled': ["This server doesn't offer WeChat yet.", '服务器暂不支持绑定微信。'],
  'im.wechat.requirements': [
    'Needs WeChat 8.0.70 or later, with the bot plugin listed under its plugin settings.',
    '需要微信 8.0.70 或更高版本，并且在微信的插件设置中能看到机器人插件。',
  ],
  'im.wechat.bind': ['Connect WeChat', '绑定微信'],
  'im.wechat.rebind': ['Scan again', '重新扫码'],
  'im.wechat.unbind': ['Disconnect', '解除绑定'],
  'im.wechat.unbind_confirm': [
    'Disconnect WeChat? You will get no more replies there. Earlier chats stay readable here.',
    '解除微信绑定？之后在微信里不会再收到回复，之前的聊天仍可在这里查看。',
  ],
  'im.wechat.retry': ['New QR code', '刷新二维码'],
  'im.wechat.qr_alt': ['QR code to scan with WeChat', '用微信扫描的二维码'],
  'im.wechat.status_wait': [
    'Scan the QR code with WeChat on your phone.',
    '请用手机微信扫描二维码。',
  ],
  'im.wechat.status_scanned': ['Scanned. Confirm on your phone.', '已扫码，请在手机上确认。'],
  'im.wechat.status_need_verify': [
    'Enter the digits that WeChat shows on your phone.',
    '请输入手机微信上显示的数字。',
  ],
  'im.wechat.status_expired': ['The QR code has expired.', '二维码已过期。'],
  'im.wechat.status_failed': ["WeChat wasn't connected.", '微信绑定未完成。'],
  'im.wechat.verify_placeholder': ['Digits', '配对数字'],
  'im.wechat.verify_submit': ['Submit', '提交'],
  'im.wechat.state_active': ['Connected', '已连接'],
  'im.wechat.state_paused': [
    'WeChat timed out; trying again after {time}',
    '微信会话超时，将在 {time} 后自动重试',
  ],
  'im.wechat.state_expired': ['Expired, please scan again', '已失效，请重新扫码'],
  'im.wechat.expired_notice': [
    'The WeChat sign-in has lapsed. Scan again to go on; your earlier chats are kept.',
    '微信登录已失效，请重新扫码。之前的聊天都还在。',
  ],
  'im.wechat.bot': ['Bot: {hint}', '机器人：{hint}'],
  'im.wechat.activity': [
    'Last received {inbound}\nLast sent {outbound}',
    '最近收到 {inbound}\n最近发出 {outbound}',
  ],
  'im.wechat.last_error': ['Last error: {error} {time}', '最近的错误：{error} {time}'],
  'im.wechat.open_lane': ['Open the WeChat chat', '查看微信里的对话'],
  'im.wechat.owner_hint': [
    'In WeChat, you write first and your Orbel replies. Reminders and other messages it starts still come to this app.',
    '在微信里需要你先发消息，奥贝才能回复。提醒等主动消息仍会发到这个应用。',
  ],
  'im.wechat.err_generic': ["That didn't work. Please try again later.", '操作失败，请稍后再试。'],

  'im.feishu.nav': ['Feishu', '飞书'],
  'im.feishu.title': ['Feishu', '飞书'],
  'im.feishu.intro': [
    "Connect your own Feishu app's bot to {name}, then chat with it privately in Feishu, just as here, and send it files. It acts as you and reads your memory without changing it. Anyone else who writes to it gets a one-line note.",
    '把你自己的飞书应用机器人连接到「{name}」，就能像在这里一样，在飞书里和它私聊、发文件。它以你的身份行事，可以读取你的记忆但不会修改。其他人私聊它，只会收到一句说明。',
  ],
  'im.feishu.disabled': ["This server doesn't offer Feishu yet.", '服务器暂不支持连接飞书。'],
  'im.feishu.requirements': [
    'On the Feishu open platform, create a custom app with the bot capability, the permissions im:message.p2p_msg:readonly, im:message:send_as_bot, im:resource and message reactions, and the event im.message.receive_v1. You find the App ID and App Secret on its credentials page.',
    '在飞书开放平台创建企业自建应用：启用机器人能力，开通权限 im:message.p2p_msg:readonly、im:message:send_as_bot、im:resource 和消息表情回复，并订阅事件 im.message.receive_v1。App ID 和 App Secret 在应用的凭证页面。',
  ],
  'im.feishu.connect': ['Connect', '连接'],
  'im.feishu.save_credentials': ['Save', '保存'],
  'im.feishu.edit_credentials': ['Change credentials', '修改凭证'],
  'im.feishu.unbind': ['Disconnect', '断开连接'],
  'im.feishu.unbind_confirm': [
    'Disconnect Feishu? You will get no more replies there. Earlier chats stay readable here, and your Feishu app is not deleted.',
    '断开飞书？之后在飞书里不会再收到回复，之前的聊天仍可在这里查看，飞书应用本身不会被删除。',
  ],
  'im.feishu.state_connected': ['Connected', '已连接'],
  'im.feishu.state_connecting': ['Connecting…', '连接中…'],
  'im.feishu.state_expired': [
    'The credentials no longer work, please enter them again',
    '凭证已失效，请重新填写',
  ],
  'im.feishu.setup_long_connection': [
    "In Feishu's developer console, switch event delivery to the long connection, save, and publish a version that is available to you.",
    '请在飞书开发者后台把事件订阅方式设为「长连接」，保存后发布一个对你可用的版本。',
  ],
  'im.feishu.bot': ['Bot: {name} {appId}', '机器人：{name} {appId}'],
  'im.feishu.bind_steps': [
    'In Feishu, search for the bot “{name}” and send it these digits in a private chat. Whoever sends them becomes the owner.',
    '在飞书中搜索机器人「{name}」，私聊发送下面的数字。谁发送，谁就是主人。',
  ],
  'im.feishu.bind_expires': ['Valid until {time}', '{time} 前有效'],
  'im.feishu.bind_code_expired': [
    'The digits have expired. Get new ones to continue.',
    '数字已过期，请重新获取。',
  ],
  'im.feishu.new_bind_code': ['Get new digits', '获取新数字'],
  'im.feishu.change_owner': ['Change owner', '更换主人'],
  'im.feishu.activity': [
    'Last received {inbound}\nLast sent {outbound}',
    '最近收到 {inbound}\n最近发出 {outbound}',
  ],
  'im.feishu.last_error': ['Last error: {error} {time}', '最近的错误：{error} {time}'],
  'im.feishu.open_lane': ['Open the Feishu chat', '查看飞书里的对话'],
  'im.feishu.owner_hint': [
    'Only the owner can chat with this Orbel in Feishu.',
    '在飞书里，只有主人能和这个奥贝对话。',
  ],
  'im.feishu.err_generic': ["That didn't work. Please try again later.", '操作失败，请稍后再试。'],
  'im.feishu.groups_title': ['Groups', '群聊'],
  'im.feishu.groups_empty': [
    'Add the bot to a group and say something there. The group then shows up here.',
    '把机器人加进群里并说句话，群聊就会出现在这里。',
  ],
  'im.feishu.group_enabled': ['On in this group', '在这个群启用'],
  'im.feishu.group_level_default': ["Use the connection's default", '使用默认设置'],

  'im.caps.title': ['What it can do here', '在这里能做什么'],
  'im.caps.vault': ['Notes', '笔记'],
  'im.caps.vault_off': ['Off', '不允许'],
  'im.caps.vault_read': ['Read only', '仅读取'],
  'im.caps.vault_write': ['Read and write', '读取和写入'],
  'im.caps.vault_hint': [
    'With this on, your Orbel uses your Notes in this chat without asking each time. Deleting and renaming still happen in the app only. Changes sync to all your devices, and you can undo them turn by turn in Notes. A messenger account is easier for others to get into than this app, so turn it on only when you need it.',
    '开启后，奥贝在这个对话里使用笔记时不再逐次询问。删除和重命名仍只能在应用中进行。改动会同步到你的所有设备，也可以在笔记页按轮撤销。聊天软件的账号比本应用更容易被他人登录，请仅在需要时开启。',
  ],
  'im.caps.groups': [
    'Group chats: read the messages and reply in the group',
    '群聊：读取群消息并在群里回复',
  ],
  'im.caps.group_level': ['Default for new groups', '新群的默认设置'],
  'im.caps.level_mention': ['Reply only when mentioned', '仅被 @ 时回复'],
  'im.caps.level_addressed': [
    'Reply when mentioned, named or replied to',
    '被 @、被点名或被回复时回复',
  ],
  'im.caps.level_proactive': ['Also chime in when useful', '有帮助时也会主动发言'],
  'im.caps.groups_hint': [
    'Add the bot to a group to use it there. It reads every message only if your Feishu app may read all group messages; otherwise it sees just those that mention it. It speaks as your assistant, without your private memory and Notes. Each group has its own memory cards, and the bot introduces itself on its first visit. At most 60 replies per group a day. With “chime in when useful”, a small model decides when to speak, and each use costs credits.',
    '把机器人加进群里即可使用。飞书应用有读取全部群消息的权限时，它才能看到每条消息，否则只能看到 @ 它的消息。它以你的助理身份发言，不带你的私人记忆和笔记。每个群有各自的记忆卡片，机器人首次进群会自我介绍。每群每天最多回复 60 条。选择「主动发言」时，会用小模型判断是否开口，并按次消耗积分。',
  ],
  'im.caps.err_save': ["Couldn't save the change.", '保存失败。'],
} satisfies TextTable
