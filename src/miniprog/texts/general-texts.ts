import type { TextTable } from '@/foundation/strings/text-table'

/** The list of programs, importing one, shortcuts, and what every screen says. */
export const GENERAL_TEXTS = {
  'miniprog.title': ['Mini programs', '小程序'],
  'miniprog.count': ['{count} program(s)', '{count} 个小程序'],
  'miniprog.empty': [
    'No mini programs yet. Ask an orbel in a chat, for example: “Build me a mini program that tracks my habits.”',
    '还没有小程序。在聊天里告诉奥贝就行，例如：「帮我做一个记录习惯的小程序。」',
  ],
  'miniprog.invalid': ['Needs fixing', '需要修复'],
  'miniprog.back': ['All mini programs', '全部小程序'],
  'miniprog.reload': ['Reload', '重新加载'],
  'miniprog.add': ['New or import', '新建或导入'],
  'miniprog.create': ['New mini program', '新建小程序'],
  'miniprog.import': ['Import mini program (.opk)', '导入小程序（.opk）'],
  'miniprog.importing': ['Verifying and importing…', '正在验证并导入…'],
  'miniprog.import_rename': [
    'The name “{pkg}” is taken. Import this one as “{suggestion}”?',
    '名称「{pkg}」已被占用。要把这一个导入为「{suggestion}」吗？',
  ],
  'miniprog.import_done': [
    'Imported “{name}” ({pkg}, {files} files).',
    '已导入「{name}」（{pkg}，{files} 个文件）。',
  ],
  'miniprog.import_data': [
    'Its {count} bundled data file(s) went into its data folder.',
    '随附的 {count} 个数据文件已放入它的数据目录。',
  ],
  'miniprog.import_data_skipped': [
    'Its data folder already had data, so the bundled data was not imported.',
    '它的数据目录里已有数据，所以没有导入随附的数据。',
  ],
  'miniprog.import_warnings': [
    'Validation left {count} note(s); open it and check Debug.',
    '校验留下 {count} 条提示；打开后在「调试」里查看。',
  ],
  'miniprog.import_upgraded': ['“{name}” is now v{version}.', '「{name}」已更新到 v{version}。'],
  'miniprog.create_prompt': [
    `Please build me a mini program.
- Purpose:
- Main features:
- Data to keep:
- AI analysis, web lookups or scheduled tasks (if needed):
Read the mini program guide first, and confirm the pages and the data design with me before you build it.`,
    `请帮我做一个小程序。
- 用途：
- 主要功能：
- 要保存的数据：
- 是否需要 AI 分析、联网查询或定时任务：
请先阅读小程序指南，动手之前先和我确认页面和数据设计。`,
  ],
  'miniprog.host_unsupported': [
    "This mini program uses your computer's network or tools, so it only opens in the Orbel desktop app.",
    '这个小程序要用到你电脑的网络或工具，只能在 Orbel 桌面端打开。',
  ],
  'miniprog.desktop_only': ['Desktop only', '仅限桌面端'],
  'miniprog.server_outdated': [
    'The server does not support this version of mini programs yet; update the server.',
    '服务器还不支持这个版本的小程序，请更新服务器。',
  ],
  'miniprog.orbel_required': [
    'Choose an executing orbel under Settings first.',
    '请先在「设置」里选择执行任务的奥贝。',
  ],
  'miniprog.description': [
    'Small apps with a fixed UI that your Orbels build and keep in your vault. One tap runs the flow you defined.',
    '奥贝为你制作、保存在你笔记库里的小应用，界面固定，点一下就按你定好的流程运行。',
  ],
  'miniprog.loading': ['Loading…', '加载中…'],
  'miniprog.cancel': ['Cancel', '取消'],
  'miniprog.confirm': ['OK', '确定'],
  'miniprog.login_required': [
    'Mini programs live in your Orbel account. Sign in to use them.',
    '小程序保存在你的 Orbel 账号里，登录后即可使用。',
  ],
  'miniprog.login': ['Sign in', '登录'],
  'miniprog.create_failed': ['Could not start a chat: {error}', '无法开始聊天：{error}'],
  'miniprog.retry': ['Retry', '重试'],
  'miniprog.offline': [
    'Offline · actions that need the server will fail until you are back online',
    '离线 · 恢复网络之前，需要服务器的操作无法完成',
  ],
  'miniprog.offline_cached': [
    'Offline · showing the copy saved {time}',
    '离线 · 显示 {time} 保存的内容',
  ],
  'miniprog.offline_first_open': [
    'Opening this the first time needs a connection. Try again once you are online.',
    '第一次打开需要联网，请联网后重试。',
  ],
  'miniprog.offline_list': [
    'Your mini programs need a connection the first time. Try again once you are online.',
    '第一次查看小程序需要联网，请联网后重试。',
  ],
  'miniprog.update_ready': ['A newer version is ready.', '新版本已就绪。'],
  'miniprog.update_apply': ['Reload', '重新加载'],
  'miniprog.keeps_changing': [
    'This mini program is being changed right now. Try again in a moment.',
    '这个小程序正在修改中，请稍后再试。',
  ],
  'miniprog.loading_slow': ['Still loading…', '仍在加载…'],

  'miniprog.view.mine': ['Mine', '我的'],
  'miniprog.view.market': ['Market', '市场'],

  'miniprog.shortcut.more': ['More', '更多'],
  'miniprog.shortcut.add': ['Set as shortcut', '设为快捷方式'],
  'miniprog.shortcut.remove': ['Remove shortcut', '移除快捷方式'],
  'miniprog.shortcut.badge': ['Shortcut', '快捷方式'],
  'miniprog.shortcut.added': [
    'Shortcut set. Hold “Mini programs” in the navigation to open it.',
    '已设为快捷方式。长按导航里的「小程序」即可打开。',
  ],
  'miniprog.shortcut.removed': ['Shortcut removed.', '已移除快捷方式。'],
  'miniprog.shortcut.limit': [
    'You can set up to {max} shortcuts.',
    '最多可以设置 {max} 个快捷方式。',
  ],
  'miniprog.shortcut.pin_home': ['Add to Home screen', '添加到主屏幕'],
  'miniprog.shortcut.pin_requested': [
    'Confirm in the system prompt to add to your Home screen. If nothing appeared, check launcher shortcut permissions.',
    '请在系统提示中确认添加到主屏幕。如果没有出现提示，请检查桌面快捷方式权限。',
  ],
  'miniprog.shortcut.pin_unsupported': [
    'This launcher does not support pinned Home screen shortcuts.',
    '当前桌面不支持固定快捷方式。',
  ],
} as const satisfies TextTable
