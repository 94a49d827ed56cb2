import type { TextTable } from '@/foundation/strings/text-table'

/** An open program: its tabs, its tasks, and what it asks for. */
export const RUNNER_TEXTS = {
  'miniprog.panel.app': ['Page', '页面'],
  'miniprog.panel.tasks': ['Tasks', '任务'],
  'miniprog.panel.debug': ['Debug', '调试'],
  'miniprog.panel.settings': ['Settings', '设置'],

  'miniprog.tasks.empty': ['No tasks yet.', '还没有任务。'],
  'miniprog.task.status.queued': ['Queued', '排队中'],
  'miniprog.task.status.running': ['Running', '进行中'],
  'miniprog.task.status.waiting_user': ['Needs you', '等你处理'],
  'miniprog.task.status.succeeded': ['Done', '已完成'],
  'miniprog.task.status.failed': ['Failed', '失败'],
  'miniprog.task.status.cancelled': ['Stopped', '已停止'],
  'miniprog.task.stop': ['Stop', '停止'],
  'miniprog.task.open_chat': ['Open task conversation on the web', '在网页上打开任务对话'],
  'miniprog.task.open_chat_app': ['View task conversation', '查看任务对话'],
  'miniprog.task.handoff': [
    'The task needs you to operate the cloud computer.',
    '任务需要你来操作云电脑。',
  ],
  'miniprog.task.handoff_open': ['Handle it on the web', '在网页上处理'],
  'miniprog.task.handoff_open_app': [
    'Open the task conversation to handle it',
    '打开任务对话来处理',
  ],
  'miniprog.task.budget': [
    'Budget: {steps}/{maxSteps} tool calls · {maxMinutes} min',
    '预算：工具调用 {steps}/{maxSteps} 次 · {maxMinutes} 分钟',
  ],
  'miniprog.task.recipe': ['Recipe: {name}', '方案：{name}'],
  'miniprog.task.continued': ['continued {count}×', '已续 {count} 次'],
  'miniprog.task.origin_timer': ['Timer', '定时'],
  'miniprog.task.paused.steps': [
    'Tool calls used up ({steps}/{maxSteps}) without a result. Add budget and let it keep going?',
    '工具调用次数已用完（{steps}/{maxSteps}），还没有结果。要追加预算让它继续吗？',
  ],
  'miniprog.task.paused.time': [
    'Time budget used up without a result. Add budget and let it keep going?',
    '时间预算已用完，还没有结果。要追加预算让它继续吗？',
  ],
  'miniprog.task.paused.interrupted': [
    'The task was interrupted (server restart or model error) before a result. Let it keep going?',
    '任务在得出结果前中断了（服务器重启或模型出错）。要让它继续吗？',
  ],
  'miniprog.task.continue': [
    'Continue (+{steps} calls / {minutes} min)',
    '继续（+{steps} 次调用 / {minutes} 分钟）',
  ],
  'miniprog.task.end': ['End', '结束'],
  'miniprog.task.notes': ['Notes for next time', '给下次的笔记'],
  'miniprog.task.answer': ['Submit', '提交'],

  'miniprog.grant.prompt': [
    '“{name}” wants to {access} the vault folder {path}/. Allow?',
    '「{name}」想要{access}笔记目录 {path}/。允许吗？',
  ],
  'miniprog.grant.read': ['read', '读取'],
  'miniprog.grant.write': ['read and write', '读写'],
  'miniprog.grant.allow': ['Allow', '允许'],
  'miniprog.grant.deny': ['Deny', '拒绝'],

  'miniprog.cap.title': ['Run “{name}” on {host}?', '在{host}运行「{name}」？'],
  'miniprog.cap.title_switch': [
    '“{name}” last ran on {last}. Run it on {host} now?',
    '「{name}」上次在{last}运行。现在在{host}运行？',
  ],
  'miniprog.cap.degraded': [
    'Some of what it asks for is not available here, so parts of it may not work.',
    '它需要的部分能力在这里不可用，有些功能可能无法使用。',
  ],
  'miniprog.cap.confirm': ['Run here', '在此运行'],
  'miniprog.cap.cancel': ['Back', '返回'],
  'miniprog.cap.no_reason': ['(no reason given)', '（未说明原因）'],
  'miniprog.cap.host.web': ['the web', '网页端'],
  'miniprog.cap.host.desktop': ['this computer', '这台电脑'],
  'miniprog.cap.name.ai': ['AI calls', 'AI 调用'],
  'miniprog.cap.name.task': ['Background tasks', '后台任务'],
  'miniprog.cap.name.search': ['Web search', '网页搜索'],
  'miniprog.cap.name.fetch': ['Read web pages', '读取网页'],
  'miniprog.cap.name.stock': ['Stock data', '股票数据'],
  'miniprog.cap.name.python': ['Python', 'Python'],
  'miniprog.cap.name.vm': ['Cloud computer', '云电脑'],
  'miniprog.cap.name.timer': ['Timers', '定时器'],
  'miniprog.cap.name.vault': ['Notes folder', '笔记目录'],
  'miniprog.cap.name.secret': ['Secret', '密钥'],
  'miniprog.cap.name.net': ['External APIs', '外部接口'],
  'miniprog.cap.name.notify': ['Notifications', '通知'],
  'miniprog.cap.status.ok': ['available', '可用'],
  'miniprog.cap.status.setup': ['needs setup', '需要设置'],
  'miniprog.cap.status.missing': ['unavailable', '不可用'],
  'miniprog.cap.note.secret_missing': [
    'Not set yet; fill it in under Settings → Secrets.',
    '尚未设置，请在「设置 → 密钥」中填写。',
  ],
  'miniprog.cap.note.secrets_unavailable': [
    'Secrets are not enabled on this server.',
    '这台服务器没有启用密钥。',
  ],
  'miniprog.cap.note.secret_on_device': [
    'Kept only on the computer where you entered it (Orbel desktop) and used when syncing there; not needed here.',
    '只保存在你输入它的电脑上（Orbel 桌面端），在那里同步时使用，这里不需要。',
  ],
  'miniprog.cap.note.net_local': [
    "Fetches over your own computer's network; runs only in the desktop app.",
    '通过你自己电脑的网络获取，只能在桌面端运行。',
  ],
  'miniprog.cap.note.secret_login': [
    'Not signed in yet; sign in under Settings → Secrets.',
    '尚未登录，请在「设置 → 密钥」中登录。',
  ],
  'miniprog.cap.note.secret_login_desktop': [
    'Open this app in the Orbel desktop app and sign in once; after that it works here too.',
    '在 Orbel 桌面端打开它并登录一次，之后在这里也能用。',
  ],
  'miniprog.cap.note.secret_login_update': [
    'This version of the Orbel desktop app cannot sign in to websites yet; update it, then sign in.',
    '当前版本的 Orbel 桌面端还不能登录网站，请更新后再登录。',
  ],
  'miniprog.cap.note.no_search': ['No search service is enabled.', '没有启用搜索服务。'],
  'miniprog.cap.note.stock_account': ['Your account has no stock data.', '你的账号没有股票数据。'],
  'miniprog.cap.note.stock_desktop': [
    'No stock data source is configured on this computer.',
    '这台电脑没有配置股票数据源。',
  ],
  'miniprog.cap.note.no_python': ['No code execution environment.', '没有代码执行环境。'],
  'miniprog.cap.note.vm_orbel': [
    'Choose an executing orbel in Settings.',
    '请在「设置」里选择执行任务的奥贝。',
  ],
  'miniprog.cap.note.grant_on_use': ['You will be asked on first access.', '首次访问时会询问你。'],

  'miniprog.login.confirm': [
    '“{name}” wants to sign in to {host}. Open the sign-in page?',
    '「{name}」想要登录 {host}。打开登录页面吗？',
  ],
  'miniprog.login.saved': ['Signed in to {host}.', '已登录 {host}。'],

  'miniprog.debug.run_tests': ['Run tests', '运行测试'],
  'miniprog.debug.running': ['Running…', '运行中…'],
  'miniprog.debug.logs_empty': ['No logs yet.', '还没有日志。'],
  'miniprog.debug.validation_ok': ['Validation passed', '校验通过'],
} as const satisfies TextTable
