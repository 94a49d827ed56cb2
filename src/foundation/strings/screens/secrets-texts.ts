import type { TextTable } from '../text-table'

/** Keys and passwords: their settings screen, the cards that ask for them and the paste warning. */
export const SECRETS_TEXTS = {
  'settings.cloud_secrets.lede': [
    'Encrypted storage for API keys and passwords. Your Orbels only see the names; values are injected as environment variables when they run code.',
    '加密保存 API 密钥和密码。奥贝只能看到名称，运行代码时才会以环境变量的形式注入。',
  ],
  'settings.cloud_secrets.cloud_only': [
    'These cloud vault secrets are for cloud Orbels. Local Orbels use secret.request (device secure storage) instead.',
    '这里的密钥只供云端奥贝使用。本地奥贝使用本机的安全存储。',
  ],
  'settings.cloud_secrets.sign_in': [
    'Sign in to manage the secrets your cloud Orbels use.',
    '登录后即可管理云端奥贝使用的密钥。',
  ],
  'settings.cloud_secrets.unsupported': [
    'This client cannot manage cloud secrets.',
    '这个客户端无法管理云端密钥。',
  ],
  'settings.cloud_secrets.loading': ['Loading…', '加载中…'],
  'settings.cloud_secrets.retry': ['Retry', '重试'],
  'settings.cloud_secrets.unavailable': [
    'Secure storage is not configured on this server.',
    '服务器尚未配置安全存储。',
  ],
  'settings.cloud_secrets.error_name_taken': [
    'A secret with this name already exists.',
    '已有同名的密钥。',
  ],
  'settings.cloud_secrets.error_limit': [
    'You have reached the secret limit.',
    '密钥数量已达上限。',
  ],
  'settings.cloud_secrets.secrets': ['Saved secrets', '已保存的密钥'],
  'settings.cloud_secrets.empty': ['No secrets saved yet.', '还没有保存密钥。'],
  'settings.cloud_secrets.add': ['Add secret', '添加密钥'],
  'settings.cloud_secrets.save': ['Save', '保存'],
  'settings.cloud_secrets.edit': ['Edit', '编辑'],
  'settings.cloud_secrets.delete': ['Delete', '删除'],
  'settings.cloud_secrets.delete_confirm': [
    'Delete {name}? Code that uses it will stop working.',
    '删除 {name}？使用它的代码将无法运行。',
  ],
  'settings.cloud_secrets.name': ['Name', '名称'],
  'settings.cloud_secrets.name_hint': [
    'Environment variable style, e.g. OPENAI_API_KEY',
    '按环境变量的写法，例如 OPENAI_API_KEY',
  ],
  'settings.cloud_secrets.label': ['Label (optional)', '标签（可选）'],
  'settings.cloud_secrets.description': ['Description (optional)', '说明（可选）'],
  'settings.cloud_secrets.description_hint': [
    'e.g. used to call the OpenAI API; your Orbel can see this',
    '例如：用于调用 OpenAI API。奥贝能看到这段说明',
  ],
  'settings.cloud_secrets.new_value': ['New value (optional)', '新值（可选）'],
  'settings.cloud_secrets.new_value_hint': [
    'Leave empty to keep the current value',
    '留空则保留当前的值',
  ],
  'settings.cloud_secrets.last_used': ['Last used {time}', '上次使用 {time}'],
  'settings.cloud_secrets.never_used': ['Never used', '从未使用'],
  'settings.cloud_secrets.saved': ['Saved {name}.', '已保存 {name}。'],
  'settings.cloud_secrets.origin.untitled': ['Untitled chat', '未命名对话'],
  'settings.cloud_secrets.origin.unknown': ['Origin unknown', '来源未知'],
  'settings.cloud_secrets.origin.settings': ['Saved {time} in Settings', '{time} 在设置中保存'],
  'settings.cloud_secrets.origin.login': [
    'Saved {time} after signing in to {host} in the desktop app',
    '{time} 在桌面端登录 {host} 后保存',
  ],
  'settings.cloud_secrets.origin.chat': [
    'Saved {time} via secure input in “{title}”',
    '{time} 在「{title}」中通过安全输入保存',
  ],
  'settings.cloud_secrets.origin.import': [
    'Imported {time} from file ({disk} {path})',
    '{time} 从文件导入（{disk} {path}）',
  ],
  'settings.cloud_secrets.leaks': ['Leak records', '泄露记录'],
  'settings.cloud_secrets.leaks_lede': [
    'Secrets that appeared in chat messages. Only the type and a short hint are recorded. Rotate them at the provider, then mark them rotated.',
    '出现在聊天消息里的密钥。这里只记录类型和简短提示。请到服务商处更换，再标记为已更换。',
  ],
  'settings.cloud_secrets.leaks_empty': ['No leak records.', '没有泄露记录。'],
  'settings.cloud_secrets.leak.status.open': ['Not secured', '未处理'],
  'settings.cloud_secrets.leak.status.secured': ['Saved · rotation pending', '已保存 · 待更换'],
  'settings.cloud_secrets.leak.status.rotated': ['Rotated', '已更换'],
  'settings.cloud_secrets.leak.status.dismissed': ['Ignored', '已忽略'],
  'settings.cloud_secrets.leak.saved_as': ['Saved as {name}', '已保存为 {name}'],
  'settings.cloud_secrets.leak.rotate_link': ['Rotate', '去更换'],
  'settings.cloud_secrets.leak.mark_rotated': ['I rotated it', '我已更换'],
  'settings.cloud_secrets.leak.dismiss': ['Ignore', '忽略'],
  'settings.cloud_secrets.leak.reopen': ['Reopen', '重新打开'],
  'settings.cloud_secrets.leak.source.interactive': ['Sent from chat', '聊天中发送'],
  'settings.cloud_secrets.leak.source.confirmed': ['Sent after warning', '提醒后仍发送'],
  'settings.cloud_secrets.leak.source.non_interactive': ['Automated message', '自动消息'],
  'settings.cloud_secrets.paste_warning': [
    'Warn before sending messages that look like secrets',
    '消息疑似包含密钥时，发送前提醒',
  ],
  'settings.cloud_secrets.paste_warning_hint': [
    'Checks the message format on this device before sending; nothing is sent anywhere to decide. Applies to all your devices.',
    '发送前只在本机检查消息格式，不会上传内容来判断。对你的所有设备生效。',
  ],
  'settings.cloud_secrets.import_auto': [
    'Allow automatic file → Secrets imports',
    '允许自动从文件导入密钥',
  ],
  'settings.cloud_secrets.import_auto_hint': [
    'When on, Orbel file-import requests skip the confirm card. You can turn this off anytime.',
    '开启后，奥贝从文件导入密钥时不再逐次确认。可随时关闭。',
  ],

  'secret_paste.dialog_label': ['Possible secret in message', '消息里可能有密钥'],
  'secret_paste.title': ['This message looks like it contains a secret', '这条消息里似乎有密钥'],
  'secret_paste.body': [
    'Once sent, it stays in the chat history and goes to the AI model provider. To let your Orbel use a key, ask it for a secure input box, or save it on the Orbel website under Settings → Secure storage.',
    '发送后，它会留在聊天记录里，也会发给 AI 模型厂商。想让奥贝使用密钥，可以让它给你一个安全输入框，或在 Orbel 网站的「设置 → 安全存储」中保存。',
  ],
  'secret_paste.found': ['Detected', '检测到'],
  'secret_paste.rotate_hint': [
    'If you send it anyway, rotate this key at the provider afterwards.',
    '如果仍要发送，之后请到服务商处更换这个密钥。',
  ],
  'secret_paste.mute': ["Don't remind me again", '不再提醒'],
  'secret_paste.cancel': ['Back to edit', '返回修改'],
  'secret_paste.send': ['Send anyway', '仍要发送'],

  'secret_card.title': ['Secure input', '安全输入'],
  'secret_card.heading': ['Save {name} to secure storage', '将 {name} 存入安全存储'],
  'secret_card.replaces': ['Saving replaces your existing {name}.', '保存后会替换现有的 {name}。'],
  'secret_card.value': ['Secret value', '密钥内容'],
  'secret_card.value_placeholder': ['Paste the secret here', '在此粘贴密钥'],
  'secret_card.show': ['Show', '显示'],
  'secret_card.hide': ['Hide', '隐藏'],
  'secret_card.footnote': [
    'Stored encrypted on this device or cloud vault. Never shown to your Orbel or in the chat.',
    '加密保存在本机或云端，不会展示给奥贝，也不会出现在聊天里。',
  ],
  'secret_card.save': ['Save securely', '安全保存'],
  'secret_card.saving': ['Saving…', '保存中…'],
  'secret_card.saved': ['Saved', '已保存'],
  'secret_card.saved_detail': ['Saved as {name}', '已保存为 {name}'],
  'secret_card.masked': [
    'Masked the plaintext in {count} message(s).',
    '已遮盖 {count} 条消息中的明文。',
  ],
  'secret_card.env': ['Available to code as {env}', '代码中可用 {env} 读取'],
  'secret_card.status_cancelled': ['Dismissed', '已取消'],
  'secret_card.status_expired': ['Expired', '已过期'],
  'secret_card.error_resolved': [
    'This secure input was already handled.',
    '这次安全输入已经处理过了。',
  ],
  'secret_card.error_expired': [
    'This secure input has expired. Ask your Orbel to request it again.',
    '这次安全输入已过期，请让奥贝重新发起。',
  ],
  'secret_card.error_unavailable': [
    'Secure storage is not available on the server right now.',
    '服务器的安全存储暂不可用。',
  ],

  'secret_import.title': ['Import secret from file', '从文件导入密钥'],
  'secret_import.heading': ['Save file contents as {name}', '将文件内容保存为 {name}'],
  'secret_import.from': [
    'From {disk} · {path} ({bytes} bytes)',
    '来自{disk} · {path}（{bytes} 字节）',
  ],
  'secret_import.disk_workspace': ['session workspace', '对话工作区'],
  'secret_import.disk_vm': ['cloud computer', '云端电脑'],
  'secret_import.will_clear': [
    'The source file will be cleared after a successful import.',
    '导入成功后会清空源文件。',
  ],
  'secret_import.keep_source': ['The source file will be kept after import.', '导入后保留源文件。'],
  'secret_import.trust_legend': ['Permission', '授权'],
  'secret_import.trust_once': ['This time only', '仅这一次'],
  'secret_import.trust_session': ["Don't ask again in this chat", '这个对话里不再询问'],
  'secret_import.trust_always': [
    'Always allow (you can turn this off in Settings)',
    '始终允许（可在设置中关闭）',
  ],
  'secret_import.footnote': [
    'The server reads the file and stores it encrypted. Your Orbel never sees the value, and it never appears in chat.',
    '由服务器读取文件并加密保存。奥贝看不到内容，聊天里也不会出现。',
  ],
  'secret_import.confirm': ['Import', '导入'],
  'secret_import.importing': ['Importing…', '导入中…'],
  'secret_import.saved': ['Imported', '已导入'],
  'secret_import.saved_detail': ['Imported as {name}', '已导入为 {name}'],
  'secret_import.source_cleared': ['Source file cleared.', '源文件已清空。'],
  'secret_import.error_changed': [
    'The file changed since this card was posted. Ask your Orbel to import it again.',
    '文件在这张卡片发出后有改动，请让奥贝重新导入。',
  ],
} satisfies TextTable
