import type { TextTable } from '../text-table'

export const PAPERCLIP_TEXTS = {
  'paperclip.nav': ['Paperclip', 'Paperclip'],
  'paperclip.title': ['Paperclip', 'Paperclip'],
  'paperclip.intro': [
    "Connect your own Paperclip to this Orbel. It joins your workspace as an agent: people and agents there can assign it issues or mention it, and it answers with comments, within the limits below. We don't host Paperclip for you.",
    '把你自己的 Paperclip 连接到这个奥贝。它会作为一名 Agent 加入你的工作空间：那里的人和 Agent 可以给它分配 Issue 或 @ 它，它会在下面的限制内用评论回复。我们不提供 Paperclip 托管服务。',
  ],
  'paperclip.err_generic': ['Something went wrong. Please try again.', '出了点问题，请重试。'],
  'paperclip.status_unknown': [
    "This connector is in a state that this app doesn't know ({status}). Update the app or remove the connector.",
    '连接处于此应用无法识别的状态（{status}）。请更新应用，或移除这个连接。',
  ],
  'paperclip.origin_blocked': [
    "The address {origin} is not on this server's allowlist, so nothing is sent or received. Ask the administrator to add it.",
    '地址 {origin} 不在服务器的允许列表中，连接已停止收发。请联系管理员添加。',
  ],
  'paperclip.base_url': ['Paperclip address', 'Paperclip 地址'],
  'paperclip.base_url_hint': [
    "The address of your own Paperclip, as you open it in the browser. The server's administrator must have allowed it, and public addresses must use https.",
    '你在浏览器中打开自己的 Paperclip 时用的地址。需由服务器管理员加入允许列表，公网地址必须使用 https。',
  ],
  'paperclip.connect': ['Connect', '连接'],
  'paperclip.connect_hint': [
    'Opens your Paperclip, where you approve once. We then create an agent for {name} with its own API key, and hand the approval key back right away.',
    '将打开你的 Paperclip，批准一次即可。随后会为「{name}」创建一个 Agent 和专用的 API 密钥，并立即归还批准用的密钥。',
  ],
  'paperclip.working': ['Working…', '处理中…'],
  'paperclip.copy': ['Copy', '复制'],
  'paperclip.company': ['Company', '公司'],
  'paperclip.agent_name': ['Agent name in Paperclip', '在 Paperclip 中的 Agent 名称'],
  'paperclip.test': ['Test connection', '测试连接'],
  'paperclip.test_ok': ['The connection works.', '连接正常。'],
  'paperclip.remove': ['Remove connector', '移除连接'],
  'paperclip.remove_confirm': [
    'Remove this connector? The agent stays in Paperclip, but its heartbeats will be refused. Delete it there if you no longer need it.',
    '移除这个连接？Agent 仍会留在 Paperclip 中，但它的心跳会被拒绝。不再需要时，请到 Paperclip 中删除。',
  ],
  'paperclip.usage_today': [
    'Today: {wakes}/{wakeLimit} wake-ups, {actions}/{actionLimit} own actions',
    '今天：唤醒 {wakes}/{wakeLimit} 次，主动操作 {actions}/{actionLimit} 次',
  ],
  'paperclip.save_limits': ['Save limits', '保存限制'],
  'paperclip.save_lists': ['Save lists', '保存名单'],
  'paperclip.activity_empty': ['No activity yet.', '还没有动态。'],

  'paperclip.section.connection': ['Connection', '连接'],
  'paperclip.section.switches': ['What it may do', '权限开关'],
  'paperclip.section.limits': ['Limits', '限制'],
  'paperclip.section.allowlists': ['Allowlists', '允许名单'],
  'paperclip.section.lanes': ['Issue chats', 'Issue 对话'],
  'paperclip.section.boundaries': ['Rules in force', '当前规则'],
  'paperclip.section.activity': ['Recent activity', '近期动态'],

  'paperclip.fact.instance': ['Address', '地址'],
  'paperclip.fact.company': ['Company', '公司'],
  'paperclip.fact.agent': ['Agent', 'Agent'],
  'paperclip.fact.key': ['API key', 'API 密钥'],
  'paperclip.fact.webhook': ['Webhook', 'Webhook'],
  'paperclip.fact.token': ['Token', '令牌'],
  'paperclip.fact.last_wake': ['Last wake-up', '上次唤醒'],

  'paperclip.token.rotate': ['Renew token', '更换令牌'],
  'paperclip.token.rotate_confirm': [
    'Make a new token? The old one stops when Paperclip first uses the new one, or after 24 hours. Until then both work.',
    '生成新令牌？Paperclip 首次使用新令牌后，或 24 小时后，旧令牌失效；在此之前两个都可用。',
  ],
  'paperclip.token.issued': [
    "This is the only time the new token is shown. Update the header in the agent's adapter in Paperclip, then tap “I've set it up”.",
    '新令牌只显示这一次。请在 Paperclip 中更新 Agent 适配器的请求头，然后点「我已配置好」。',
  ],
  'paperclip.token.grace': [
    'the old token works until {time}, or until Paperclip first uses the new one',
    '旧令牌在 {time} 前有效，Paperclip 首次使用新令牌后即失效',
  ],
  'paperclip.token.howto_title': ['How to set it up in Paperclip', '如何在 Paperclip 中配置'],
  'paperclip.token.howto': [
    "1. As a board user, open the agent's configuration in Paperclip (adapter: http).\n2. Set the URL to the webhook address and the method to POST.\n3. Add the header Authorization with the value “Bearer”, a space, and the token.\n4. Save, then assign the agent an issue or mention it. “Last wake-up” here updates.\n\nAnyone who can read that configuration can wake your Orbel. When in doubt, renew the token.",
    '1. 以董事会成员身份在 Paperclip 中打开该 Agent 的配置（适配器选 http）。\n2. URL 填 Webhook 地址，方法选 POST。\n3. 添加请求头 Authorization，值为「Bearer」加一个空格，再加令牌。\n4. 保存后，给这个 Agent 分配一个 Issue 或 @ 它，这里的「上次唤醒」就会更新。\n\n能看到这份配置的人都能唤醒你的奥贝。如有疑虑，请更换令牌。',
  ],

  'paperclip.manual.toggle': ["Use an existing agent's key", '使用已有 Agent 的密钥'],
  'paperclip.manual.key': ['Paperclip agent API key', 'Paperclip Agent API 密钥'],
  'paperclip.manual.key_hint': [
    'Stored encrypted. Afterwards only its last four characters are shown.',
    '加密保存，之后只显示最后四位。',
  ],
  'paperclip.manual.connect': ['Connect', '连接'],
  'paperclip.manual.issued': [
    "Connected. Now set the agent's adapter in Paperclip to the configuration below, so that its heartbeats reach us. The token is shown only this once.",
    '已连接。请在 Paperclip 中把 Agent 的适配器设为下面的配置，心跳才能送达。令牌只显示这一次。',
  ],
  'paperclip.manual.done': ["I've set it up", '我已配置好'],

  'paperclip.join.toggle': ['Join with an invite link', '用邀请链接加入'],
  'paperclip.join.url': ['Invite link', '邀请链接'],
  'paperclip.join.url_hint': [
    "In Paperclip's company settings, create an invite that lets agents join and paste its link here. Or send the link to {name}, who can join on its own. The address must be on this server's allowlist.",
    '在 Paperclip 的公司设置中创建允许 Agent 加入的邀请，把链接粘贴到这里；也可以把链接发给「{name}」，让它自己加入。该地址需在服务器的允许列表中。',
  ],
  'paperclip.join.submit': ['Ask to join', '申请加入'],
  'paperclip.join.pending': [
    "Asked to join {company} as “{name}”. Once a board user approves it under join requests in Paperclip's inbox, the connection completes by itself.",
    '已申请以「{name}」的身份加入 {company}。董事会成员在 Paperclip 收件箱的加入申请中批准后，连接会自动完成。',
  ],
  'paperclip.join.pending_hint': [
    'This page checks every few seconds. The request is valid until {time}.',
    '页面每隔几秒自动检查，申请在 {time} 前有效。',
  ],
  'paperclip.join.rejected': [
    'The request was rejected. Try again with another invite.',
    '申请被拒绝，请换一个邀请重新申请。',
  ],
  'paperclip.join.expired': [
    'Nobody approved the request in time. Create a new invite.',
    '申请未获批准，已过期。请创建新的邀请。',
  ],
  'paperclip.join.cancel_confirm': [
    'Stop waiting? The request stays in Paperclip until a board user rejects it.',
    '不再等待？申请会留在 Paperclip 中，直到董事会成员拒绝它。',
  ],

  'paperclip.pending.notice': [
    'Waiting for approval. Sign in to Paperclip as a board user and approve the request.',
    '等待批准。请以董事会成员身份登录 Paperclip 并批准申请。',
  ],
  'paperclip.pending.hint': [
    'This page checks every few seconds. The request expires after a few minutes.',
    '页面每隔几秒自动检查，申请几分钟后过期。',
  ],
  'paperclip.pending.no_company': [
    'Approved, but whoever approved it has no company yet. Create one in Paperclip first.',
    '已批准，但批准人还没有公司。请先在 Paperclip 中创建一个。',
  ],
  'paperclip.pending.approved': [
    'Approved. Choose the company for the agent.',
    '已批准，请选择 Agent 所属的公司。',
  ],
  'paperclip.pending.create': ['Create agent', '创建 Agent'],

  'paperclip.switch.enabled': ['Connector on', '启用连接'],
  'paperclip.switch.enabled_hint': [
    'Off pauses everything: no wake-ups, no Paperclip tools.',
    '关闭后全部暂停：不接受唤醒，也不能使用 Paperclip 工具。',
  ],
  'paperclip.switch.inbound': ['Let Paperclip wake it', '允许 Paperclip 唤醒'],
  'paperclip.switch.inbound_hint': [
    "Being assigned or mentioned starts a turn in the Orbel's home chat.",
    '被分配 Issue 或被 @ 时，会在奥贝的主对话里开始一轮处理。',
  ],
  'paperclip.switch.outbound': ['Let it act in Paperclip on its own', '允许主动操作 Paperclip'],
  'paperclip.switch.outbound_hint': [
    'It can look at agents and issues and post comments. Replying to the issue that woke it always works.',
    '可以查看 Agent 和 Issue、发表评论。回复唤醒它的 Issue 不受影响。',
  ],
  'paperclip.switch.create_issues': ['Let it create issues', '允许创建 Issue'],
  'paperclip.switch.create_issues_hint': [
    'It can create issues and assign them to other agents, which wakes them.',
    '可以创建 Issue 并分配给其他 Agent，对方会被唤醒。',
  ],
  'paperclip.disposition.label': ['After it replies to an issue', '回复 Issue 后'],
  'paperclip.disposition.done': [
    'Mark it done; a new comment reopens it and wakes the Orbel',
    '标记为完成（有新评论时会重新打开并唤醒奥贝）',
  ],
  'paperclip.disposition.handback': ['Hand it back to its creator for review', '交还给创建人审核'],
  'paperclip.disposition.hint': [
    'Only for issues assigned to this Orbel. It may choose for itself when it replies; Paperclip requires a status when an agent finishes.',
    '仅对分配给这个奥贝的 Issue 生效。它也可以在回复时自行选择；Paperclip 要求 Agent 完成时给出状态。',
  ],

  'paperclip.limit.daily_wakes': ['Wake-ups per day', '每天唤醒次数'],
  'paperclip.limit.daily_wakes_hint': [
    'All issues together, by your local date',
    '所有 Issue 合计，按你的当地日期',
  ],
  'paperclip.limit.per_issue': ['Wake-ups per issue in 24 hours', '单个 Issue 24 小时内唤醒次数'],
  'paperclip.limit.per_issue_hint': [
    'Keeps agents from waking each other back and forth',
    '避免 Agent 之间来回唤醒',
  ],
  'paperclip.limit.daily_actions': ['Own actions per day', '每天主动操作次数'],
  'paperclip.limit.daily_actions_hint': [
    "Comments and new issues; replies to a wake-up don't count",
    '包括评论和新建 Issue，对唤醒的回复不计入',
  ],
  'paperclip.limit.comment_chars': ['Characters per item', '单条字数上限'],
  'paperclip.limit.comment_chars_hint': [
    'Comments, replies and issue texts',
    '适用于评论、回复和 Issue 正文',
  ],
  'paperclip.allow.requesters': ['Who may wake it', '谁可以唤醒'],
  'paperclip.allow.requesters_hint': [
    'Ids of Paperclip agents or users, one per line. Empty means anyone in the company.',
    'Paperclip Agent 或用户的 ID，每行一个。留空表示公司内任何人都可以。',
  ],
  'paperclip.allow.targets': ['Whom it may mention or assign', '可以 @ 或分配给谁'],
  'paperclip.allow.targets_hint': [
    'Agent ids, one per line. Empty means any agent.',
    'Agent 的 ID，每行一个。留空表示任何 Agent。',
  ],

  'paperclip.lanes.intro': [
    'Each issue gets its own chat with this Orbel: the same character, but it knows only the people and agreements of this Paperclip, not your private memory, Notes or desktop. These chats run side by side and stay out of your main chat.',
    '每个 Issue 都有一条单独的对话：还是同一个奥贝，但只了解这个 Paperclip 里的人和约定，看不到你的私人记忆、笔记和桌面。这些对话同时进行，不会打扰主对话。',
  ],
  'paperclip.lanes.model': ['Model for issue chats', 'Issue 对话使用的模型'],
  'paperclip.lanes.model_hint': [
    'The model id. Empty means automatic.',
    '填写模型 ID，留空则自动选择。',
  ],
  'paperclip.lanes.notify': ['Tell me in the main chat', '在主对话里通知我'],
  'paperclip.lanes.notify_decisions': [
    'Only when a decision is needed or something is stuck',
    '仅在需要决定或遇到阻碍时',
  ],
  'paperclip.lanes.notify_always': ['Also when it is done', '完成时也通知'],
  'paperclip.lanes.notify_never': ['Never', '从不'],
  'paperclip.lanes.notify_hint': [
    'The Orbel writes to you in the main chat, and your answers there go back to the issue.',
    '奥贝会在主对话里告诉你，你在那里的回复会带回对应的 Issue。',
  ],
  'paperclip.lanes.empty': ['No issue chats yet.', '还没有 Issue 对话。'],

  'paperclip.boundary.kind_fixed': ['Fixed', '固定'],
  'paperclip.boundary.kind_configured': ['Set by you', '由你设置'],
  'paperclip.boundary.enabled': ['The connector is on.', '连接已启用。'],
  'paperclip.boundary.disabled': [
    'The connector is paused: heartbeats are acknowledged but ignored, and its tools are unavailable.',
    '连接已暂停：收到心跳但不处理，工具不可用。',
  ],
  'paperclip.boundary.inboundOn': [
    'Paperclip can wake the Orbel by assigning or mentioning it.',
    'Paperclip 可以通过分配或 @ 唤醒奥贝。',
  ],
  'paperclip.boundary.inboundOff': [
    'Wake-ups from Paperclip are refused.',
    '拒绝来自 Paperclip 的唤醒。',
  ],
  'paperclip.boundary.outboundOn': [
    'The Orbel can read Paperclip and comment on its own.',
    '奥贝可以主动查看 Paperclip 并发表评论。',
  ],
  'paperclip.boundary.outboundOff': [
    'The Orbel can only answer the issue that woke it.',
    '奥贝只能回复唤醒它的 Issue。',
  ],
  'paperclip.boundary.dailyWakes': [
    'At most {n} wake-ups per local day; further heartbeats are refused.',
    '每个本地日最多唤醒 {n} 次，超出的心跳会被拒绝。',
    'At most {n} wake-up per local day; further heartbeats are refused.',
  ],
  'paperclip.boundary.perIssueWakes': [
    'At most {n} wake-ups per issue within 24 hours.',
    '每个 Issue 在 24 小时内最多唤醒 {n} 次。',
    'At most {n} wake-up per issue within 24 hours.',
  ],
  'paperclip.boundary.dailyActions': [
    'At most {n} comments or new issues of its own per day.',
    '每天最多主动评论或新建 Issue {n} 次。',
    'At most {n} comment or new issue of its own per day.',
  ],
  'paperclip.boundary.commentChars': [
    'At most {n} characters per item.',
    '每条内容最多 {n} 个字符。',
  ],
  'paperclip.boundary.requestersListed': [
    'Only the {n} listed agents or users can wake it.',
    '只有名单中的 {n} 个 Agent 或用户可以唤醒它。',
    'Only the {n} listed agent or user can wake it.',
  ],
  'paperclip.boundary.requestersAny': [
    'Anyone in the Paperclip company can wake it.',
    'Paperclip 公司内的任何人都可以唤醒它。',
  ],
  'paperclip.boundary.targetsListed': [
    'It can mention or assign only the {n} listed agents.',
    '只能 @ 名单中的 {n} 个 Agent，或给它们分配 Issue。',
    'It can mention or assign only the {n} listed agent.',
  ],
  'paperclip.boundary.targetsAny': [
    'It can mention any agent of the company.',
    '可以 @ 公司内的任何 Agent。',
  ],
  'paperclip.boundary.createIssuesOn': [
    'It can create and assign issues.',
    '可以创建并分配 Issue。',
  ],
  'paperclip.boundary.createIssuesOff': ['It cannot create issues.', '不能创建 Issue。'],
  'paperclip.boundary.dispositionDone': [
    'Issues assigned to it are marked done after its reply.',
    '分配给它的 Issue 在回复后标记为完成。',
  ],
  'paperclip.boundary.dispositionHandback': [
    'Issues assigned to it go back to the requester for review after its reply.',
    '分配给它的 Issue 在回复后交还给发起人审核。',
  ],
  'paperclip.boundary.webhookAuth': [
    "Heartbeats must carry this connector's token and a matching agent id; repeated runs are dropped.",
    '心跳必须带有此连接的令牌和匹配的 Agent ID，重复的运行会被丢弃。',
  ],
  'paperclip.boundary.untrustedContent': [
    'Content from Paperclip is marked as coming from outside: it counts neither as your words nor as your consent.',
    '来自 Paperclip 的内容会标记为外部内容，不代表你说的话，也不代表你同意。',
  ],
  'paperclip.boundary.noInteractiveTools': [
    'When woken, it cannot ask you questions, ask for secrets or take over the desktop. Anything with consequences needs your own confirmation.',
    '被唤醒处理时，不能向你提问、索取密钥或接管桌面；有重要影响的操作需由你亲自确认。',
  ],
  'paperclip.boundary.homeOnly': [
    "It runs only in the Orbel's home chat, not in group chats or tasks.",
    '只在奥贝的主对话中运行，不进入群聊或任务。',
  ],
  'paperclip.boundary.repliesPerWake': [
    'At most {n} replies per wake-up. If the Orbel posts none, its final answer is posted once.',
    '每次唤醒最多回复 {n} 条；如果奥贝没有主动回复，则发布一次最终答复。',
    'At most {n} reply per wake-up. If the Orbel posts none, its final answer is posted once.',
  ],
  'paperclip.boundary.noRejectComments': [
    'Refused wake-ups are only recorded here, not answered in Paperclip, so no loops start.',
    '被拒绝的唤醒只记录在这里，不会在 Paperclip 中回复，以免循环唤醒。',
  ],
  'paperclip.boundary.selfLoop': [
    'Its own comments never wake it, and it cannot assign issues to itself.',
    '它自己的评论不会唤醒自己，也不能给自己分配 Issue。',
  ],
  'paperclip.boundary.repairAbsorbed': [
    "The connector handles Paperclip's status reminders without waking the Orbel or using up its quota.",
    'Paperclip 的状态提醒由连接自动处理，不会唤醒奥贝，也不占用次数。',
  ],
  'paperclip.boundary.oneAtATime': [
    'One wake-up at a time; the others wait.',
    '一次只处理一个唤醒，其余排队等待。',
  ],
  'paperclip.boundary.keyEncrypted': [
    'The Paperclip key is stored encrypted; neither the model nor the sandbox sees it.',
    'Paperclip 密钥加密保存，模型和沙箱都看不到。',
  ],
  'paperclip.boundary.network': [
    "The server reaches only the configured address. Private addresses need the administrator's allowlist, and redirects are not followed.",
    '服务器只访问配置的地址；内网地址需管理员加入允许列表，且不跟随重定向。',
  ],
} satisfies TextTable
