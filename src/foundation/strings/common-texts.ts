import type { TextTable } from './text-table'

/** The app's frame: navigation, buttons that every screen shares, and the panel beside a chat. */
export const COMMON_TEXTS = {
  'nav.chat': ['Chat', '聊天'],
  'nav.vault': ['Notes', '笔记'],
  'nav.reminders': ['Reminders', '提醒'],
  'nav.miniprog': ['Mini programs', '小程序'],
  'nav.settings': ['Settings', '设置'],

  'common.cancel': ['Cancel', '取消'],
  'common.save': ['Save', '保存'],
  'common.close': ['Close', '关闭'],
  'common.more': ['More', '更多'],
  'common.remove': ['Remove', '移除'],

  'sidebar.expand': ['Expand sidebar', '展开侧栏'],
  'sidebar.collapse': ['Collapse sidebar', '收起侧栏'],

  'network.offline_banner': [
    'Network unavailable. Please check your connection.',
    '网络不可用，请检查网络连接。',
  ],
  'chat.network_error.body': [
    'Could not reach the server. Check your network settings and try again.',
    '无法连接服务器，请检查网络设置后重试。',
  ],
  'network.refused.401': ["The server doesn't allow this.", '服务器不允许此操作。'],
  'network.refused.403': ["The server doesn't allow this.", '服务器不允许此操作。'],
  'network.refused.404': ['The server no longer has this.', '服务器上已没有这项内容。'],
  'network.refused.410': ['The server no longer has this.', '服务器上已没有这项内容。'],
  'network.refused.413': ['This is too large for the server.', '内容过大，服务器无法接收。'],
  'network.refused.429': [
    'Too many requests. Wait a moment and try again.',
    '请求过于频繁，请稍后再试。',
  ],
  'network.refused': [
    'The server could not do this. Please try again.',
    '服务器未能完成此操作，请重试。',
  ],

  'panel.workspace': ['Workspace', '工作区'],
  'panel.artifacts': ['Artifacts', '生成的文件'],
  'panel.screen': ['Screen', '屏幕'],
  'panel.links.bocha': ['Bocha search', '博查搜索'],
  'panel.links.brave': ['Brave search', 'Brave 搜索'],
  'panel.links.generic': ['Links', '链接'],
  'panel.overview.aria': ['Chat overview', '对话概览'],
  'panel.overview.age': ['Age', '已聊'],
  'panel.overview.known_since': ['First met', '相识于'],
  'panel.overview.messages': ['Messages', '消息'],
  'panel.overview.credits': ['Credits', '积分'],
  'panel.overview.credits_partial': [
    'Only counts the messages loaded so far',
    '只统计已加载的消息',
  ],
  'panel.overview.artifacts': ['Files', '文件'],
  'panel.overview.local_chat': ['Local chat', '本地聊天'],
  'panel.overview.background_jobs': ['{count} background', '{count} 个后台任务'],
  'panel.screen.connect': ['Show the screen', '查看屏幕'],
  'panel.screen.not_held': [
    "This Orbel isn't using a screen right now.",
    '这个奥贝现在没有使用屏幕。',
  ],
  'panel.screen.in_full_view': ['Showing in the full view', '正在大图中显示'],
  'panel.screen.disconnect': ['Disconnect', '断开'],
  'panel.screen.refresh': ['Refresh', '刷新'],
  'panel.screen.open_computer': ['Open cloud desktop', '打开云端桌面'],
} satisfies TextTable
