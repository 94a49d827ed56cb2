import type { TextTable } from '@/foundation/strings/text-table'

/** The market, and what an incoming program would do to the installed one. */
export const MARKET_TEXTS = {
  'miniprog.market.empty': ['No mini programs in the market yet.', '市场里还没有小程序。'],
  'miniprog.market.official': ['Official', '官方'],
  'miniprog.market.installed': ['Installed', '已安装'],
  'miniprog.market.open': ['Open', '打开'],
  'miniprog.market.install': ['Install', '安装'],
  'miniprog.market.update': ['Update to v{version}', '更新到 v{version}'],
  'miniprog.market.has_update': ['Update', '有更新'],
  'miniprog.market.installing': ['Installing…', '安装中…'],
  'miniprog.market.close': ['Close', '关闭'],
  'miniprog.market.tab.intro': ['About', '介绍'],
  'miniprog.market.tab.trial': ['Try it', '试用'],
  'miniprog.market.tab.perms': ['Permissions', '权限'],
  'miniprog.market.modified': [
    'Your installed copy has been changed since it was installed.',
    '你安装的副本在安装后修改过。',
  ],
  'miniprog.market.perms_intro': ['What it can use once it is installed:', '安装后它可以使用：'],
  'miniprog.market.no_perms': ['It needs no extra capabilities.', '不需要额外的能力。'],
  'miniprog.market.confirm': [
    'Install “{name}” as your own mini program? You can have an orbel change it later.',
    '把「{name}」安装为你自己的小程序？之后可以让奥贝修改它。',
  ],
  'miniprog.market.with_seed': [
    'Include the sample data ({files} files, about {rows} rows); leave unchecked to start empty',
    '附带示例数据（{files} 个文件，约 {rows} 行）；不勾选则从空白开始',
  ],
  'miniprog.market.trial_only': ['Available after you install', '安装后可用'],
  'miniprog.market.trial_hint': [
    'The trial uses sample data and keeps changes on this computer only; AI, scheduled reminders and the like work after you install.',
    '试用使用示例数据，改动只保存在这台电脑上；AI、定时提醒等功能安装后可用。',
  ],
  'miniprog.market.reset': ['Reset sample data', '重置示例数据'],
  'miniprog.market.reset_confirm': [
    'Discard your trial changes and go back to the sample data?',
    '放弃试用中的改动，恢复到示例数据？',
  ],

  'miniprog.upgrade.title': [
    'Update “{name}” from v{from} to v{to}?',
    '把「{name}」从 v{from} 更新到 v{to}？',
  ],
  'miniprog.upgrade.title_reinstall': [
    'Reinstall “{name}” (v{from} → v{to})?',
    '重新安装「{name}」（v{from} → v{to}）？',
  ],
  'miniprog.upgrade.blocked_downgrade': [
    '“{name}” v{to} is older than the installed v{from}, so it cannot replace it. You can save it as a copy.',
    '「{name}」 v{to} 比已安装的 v{from} 旧，不能替换它。你可以另存为副本。',
  ],
  'miniprog.upgrade.blocked_data': [
    'Its data version ({dataTo}) is older than the installed one ({dataFrom}); it may not read the current data, so it cannot replace it. You can save it as a copy.',
    '它的数据版本（{dataTo}）比已安装的（{dataFrom}）旧，可能读不了现有数据，不能替换。你可以另存为副本。',
  ],
  'miniprog.upgrade.installed': ['Installed v{version}', '已安装 v{version}'],
  'miniprog.upgrade.incoming': ['New v{version}', '新的 v{version}'],
  'miniprog.upgrade.publisher_official': ['Publisher: Orbel (official)', '发布者：Orbel（官方）'],
  'miniprog.upgrade.publisher_you': ['Publisher: you ({ns})', '发布者：你（{ns}）'],
  'miniprog.upgrade.publisher_user': ['Publisher: {ns}', '发布者：{ns}'],
  'miniprog.upgrade.publisher_unknown': [
    'Publisher: unknown (an older file without publisher info)',
    '发布者：未知（没有发布者信息的旧文件）',
  ],
  'miniprog.upgrade.keeps_data': [
    "Only the program is replaced; the data is kept. Program and data are backed up first and can be restored under the app's Settings → Backups.",
    '只替换程序，数据会保留。会先备份程序和数据，可以在该小程序的「设置 → 备份」中恢复。',
  ],
  'miniprog.upgrade.migrates': [
    'The new version migrates the data format from {from} to {to}.',
    '新版本会把数据格式从 {from} 迁移到 {to}。',
  ],
  'miniprog.upgrade.modified': [
    'The installed copy was changed after it was installed; those changes will be lost.',
    '已安装的副本在安装后修改过，这些修改会丢失。',
  ],
  'miniprog.upgrade.added': ['The new version also asks for:', '新版本还需要：'],
  'miniprog.upgrade.kind_domain': ['Domain', '域名'],
  'miniprog.upgrade.kind_secret': ['Secret', '密钥'],
  'miniprog.upgrade.kind_vault': ['Notes folder', '笔记目录'],
  'miniprog.upgrade.risk_title': [
    'The publisher differs from the installed app (signature mismatch). Only replace it if you trust whoever published this.',
    '发布者与已安装的不同（签名不一致）。只有信任这个发布者时才替换。',
  ],
  'miniprog.upgrade.risk_data': [
    "The new code can read and change all of this app's data ({count} files) and send it to the domains below.",
    '新代码可以读取和修改这个小程序的全部数据（{count} 个文件），并发送到下列域名。',
  ],
  'miniprog.upgrade.risk_secrets': [
    'It can use these secrets: {names}. Orbel still fills in the values, but the new code decides where they go.',
    '它可以使用这些密钥：{names}。内容仍由 Orbel 填入，但发往哪里由新代码决定。',
  ],
  'miniprog.upgrade.risk_domains': ['It can reach: {domains}', '它可以访问：{domains}'],
  'miniprog.upgrade.risk_resets': [
    'Replacing clears the old folder grants ({grants}), secret bindings ({bindings}) and login sessions ({sessions}); the new code has to ask again.',
    '替换会清除原有的目录授权（{grants}）、密钥绑定（{bindings}）和登录状态（{sessions}），新代码需要重新申请。',
  ],
  'miniprog.upgrade.risk_backup': [
    'A backup is taken first, so you can restore if something is wrong.',
    '会先做备份，出问题时可以恢复。',
  ],
  'miniprog.upgrade.risk_accept': [
    'I understand the risk, I trust this publisher, replace it anyway',
    '我了解风险，信任这个发布者，仍要替换',
  ],
  'miniprog.upgrade.copy': ['Save as {pkg}', '另存为 {pkg}'],
  'miniprog.upgrade.confirm': ['Update', '更新'],
  'miniprog.upgrade.confirm_reinstall': ['Reinstall', '重新安装'],
  'miniprog.upgrade.working': ['Working…', '处理中…'],
} as const satisfies TextTable
