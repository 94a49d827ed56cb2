import type { TextTable } from './text-table'

export const MOBILE_TEXTS = {
  'mobile.back_again_to_exit': ['Press back again to exit', '再按一次返回键退出'],
  'mobile.open_elsewhere.title': ['Orbel is open in another tab', 'Orbel 已在另一个标签页中打开'],
  'mobile.open_elsewhere.text': [
    'Only one tab at a time can keep your chats and notes.',
    '同一时间只能有一个标签页保存你的对话和笔记。',
  ],
  'mobile.open_elsewhere.use_here': ['Use it here', '在这里使用'],
  'mobile.storage_held': [
    "The browser's storage hasn't opened yet. If this doesn't change, close this tab and open Orbel in a new one.",
    '浏览器的存储还没有打开。如果一直停在这里，请关闭此标签页，再在新标签页中打开 Orbel。',
  ],
  'mobile.files_held': [
    "Orbel can't open its files on this phone yet. If this doesn't change, close the app and open it again.",
    'Orbel 还无法打开这部手机上的文件。如果一直停在这里，请关闭应用后重新打开。',
  ],
  'mobile.storage_full': [
    "This device's storage is full. What you write can't be saved until there is room.",
    '此设备的存储空间已满。腾出空间之前，你写的内容无法保存。',
  ],
  'mobile.cloud_chat_toggle': [
    'Cloud chat (keeps running on the server when the app is in the background)',
    '云端聊天（切到后台也会在服务器上继续）',
  ],
  'mobile.cloud_chat_local_hint': [
    'Local chat: switching the app to the background will pause the chat.',
    '本地聊天：应用切到后台时，聊天会暂停。',
  ],

  'mobile.chat_panel.title': ['Chat details', '对话详情'],
  'mobile.chat_panel.cloud_workspace_empty': [
    'No workspace files in this cloud chat yet.',
    '这个云端对话的工作区还没有文件。',
  ],
  'mobile.chat_panel.artifacts_empty': [
    'No files recorded in this chat yet.',
    '这个对话还没有生成文件。',
  ],
  'mobile.chat_panel.workspace_no_chat': [
    'Open a chat to browse its workspace.',
    '打开一个对话，即可浏览它的工作区。',
  ],
  'mobile.chat_panel.workspace_empty': [
    "This chat's workspace is empty.",
    '这个对话的工作区是空的。',
  ],

  'mobile.artifact.download_failed': ['Download failed', '下载失败'],
  'mobile.artifact.downloading': ['Downloading', '下载中'],
  'mobile.artifact.more_this_turn': ['{count} more this turn', '本轮还有 {count} 个'],
  'mobile.artifact.open_ppt': ['Open slides {name}', '打开演示文稿 {name}'],
  'mobile.artifact.open_in_browser': ['Open {name} in browser', '在浏览器中打开 {name}'],
  'mobile.artifact.view_all': ['View all files ({count})', '查看全部文件（{count}）'],
  'mobile.artifact.files_count': ['{count} files', '{count} 个文件', '{count} file'],
  'mobile.artifact.badge_web': ['Web', '网页'],
  'mobile.artifact.badge_image': ['Image', '图片'],
  'mobile.artifact.badge_preview': ['Preview', '预览'],
  'mobile.artifact.inline_preview': ['{kind} preview', '{kind} 预览'],
  'mobile.artifact.load_preview': ['Load preview', '加载预览'],
  'mobile.artifact.open_fullscreen': ['Open full screen', '全屏打开'],
  'mobile.artifact.tap_to_load': ['Tap to load preview', '点击加载预览'],
  'mobile.artifact.open_ppt_failed': [
    "Couldn't open this presentation with a system app.",
    '无法用系统应用打开此演示文稿。',
  ],
  'mobile.artifact.image_preview_failed': ["Couldn't preview this image.", '无法预览这张图片。'],

  'mobile.composer.label': ['Message composer', '消息输入区'],
  'mobile.composer.tools': ['Composer tools', '输入工具'],
  'mobile.composer.remove_image': ['Remove image', '移除图片'],
  'mobile.composer.placeholder': ['Message…', '发消息…'],
  'mobile.composer.instant': ['Instant', '极速'],
  'mobile.composer.instant_hint': [
    'Instant: quick replies with thinking and tool steps hidden. Tap to toggle.',
    '极速：更快回复，隐藏思考和工具步骤。点击切换。',
  ],

  'mobile.pdf.loading': ['Loading PDF…', '正在加载 PDF…'],

  'mobile.edit.rewind_notice': [
    'Editing restarts the chat from this message.',
    '编辑后，对话将从这条消息重新开始。',
  ],
  'mobile.edit.rewind_notice_many': [
    'Editing restarts the chat from this message; the {count} messages after it will be removed.',
    '编辑后，对话将从这条消息重新开始，后面 {count} 条消息会被移除。',
    'Editing restarts the chat from this message; the message after it will be removed.',
  ],
  'mobile.edit.rewind_confirm': [
    'Editing restarts from here. Continue?',
    '编辑将从此处重新开始。确定继续？',
  ],
  'mobile.edit.rewind_confirm_many': [
    'Editing restarts from here and removes the {count} messages after it (including this one). Continue?',
    '编辑将从此处重新开始，并移除后面 {count} 条消息（含本条）。确定继续？',
  ],

  'mobile.greeting.morning': ['Good morning, {name}', '早上好，{name}'],
  'mobile.greeting.afternoon': ['Good afternoon, {name}', '下午好，{name}'],
  'mobile.greeting.evening': ['Good evening, {name}', '晚上好，{name}'],

  'mobile.chip.draft_note': ['Draft a note', '写篇笔记'],
  'mobile.chip.draft_note_prompt': [
    'Draft a meeting summary in my Notes: ',
    '在我的笔记里写一份会议纪要：',
  ],
  'mobile.chip.brainstorm': ['Brainstorm', '头脑风暴'],
  'mobile.chip.brainstorm_prompt': [
    'Help me brainstorm ideas about: ',
    '和我一起头脑风暴，主题是：',
  ],
  'mobile.chip.search_vault': ['Search Notes', '搜索笔记'],
  'mobile.chip.search_vault_prompt': ['Search my Notes for: ', '在我的笔记里搜索：'],

  'mobile.cloud_suggest.title': ['Cloud chat suggestion', '试试云端聊天'],
  'mobile.cloud_suggest.body': [
    'Your last local chat was interrupted when the app went to the background. Use cloud chat by default?',
    '上次的本地聊天因为应用切到后台而中断。以后默认使用云端聊天吗？',
  ],
  'mobile.cloud_suggest.later': ['Not now', '暂不'],
  'mobile.cloud_suggest.accept': ['Use cloud chat', '使用云端聊天'],
  'mobile.cloud_interrupt.body': [
    'The last reply stopped when the app went to the background. Turn on cloud chat when starting a new chat.',
    '应用切到后台时，上一条回复中断了。下次新建对话时可以开启云端聊天。',
  ],
  'mobile.cloud_interrupt.ok': ['Got it', '知道了'],

  'mobile.vault.folder': ['Folder', '文件夹'],
  'mobile.vault.moving': ['Moving…', '移动中…'],
  'mobile.vault.move_folder': ['Move folder', '移动文件夹'],
  'mobile.vault.delete_folder_confirm': [
    'Delete folder "{name}" and everything in it?',
    '删除文件夹「{name}」和里面的所有内容？',
  ],
  'mobile.vault.delete_confirm': ['Delete "{name}"?', '删除「{name}」？'],
  'mobile.vault.sync_open_settings': ['Tap to open settings', '点击打开设置'],
  'mobile.vault.tap_to_sync': ['Tap to sync now', '点击立即同步'],
  'mobile.vault.refresh': ['Refresh and sync', '刷新并同步'],
  'mobile.vault.empty_folder': [
    'This folder is empty. Create a note or folder.',
    '这个文件夹是空的，新建笔记或文件夹吧。',
  ],
  'mobile.vault.enable_sync': [
    'Turn on sync to download your Notes.',
    '开启同步，即可下载你的笔记。',
  ],
  'mobile.vault.open_settings': ['Open settings', '打开设置'],
  'mobile.vault.save': ['Save', '保存'],
  'mobile.vault.saving': ['Saving', '保存中'],
  'mobile.vault.saved': ['Saved', '已保存'],
  'mobile.vault.preview': ['Preview', '预览'],
  'mobile.vault.edit': ['Edit', '编辑'],
  'mobile.vault.empty_note': ['This note is empty.', '这篇笔记是空的。'],
  'mobile.vault.start_editing': ['Start editing', '开始编辑'],
  'mobile.vault.pdf_failed': [
    "Couldn't open this PDF with the built-in viewer.",
    '内置阅读器无法打开这个 PDF。',
  ],

  'mobile.link_viewer.title': ['Web preview', '网页预览'],
  'mobile.link_viewer.back': ['Back', '返回'],
  'mobile.link_viewer.fullscreen': ['Full screen', '全屏'],
  'mobile.link_viewer.exit_fullscreen': ['Exit full screen', '退出全屏'],

  'mobile.settings.appearance_language': ['Appearance & language', '外观与语言'],
  'mobile.settings.chat_vault': ['Chat & Notes', '聊天与笔记'],
  'mobile.settings.privacy_legal': ['Privacy & terms', '隐私与条款'],
  'mobile.settings.titles_need_login': [
    'Sign in to your Orbel account to generate titles with the online model.',
    '登录 Orbel 账号后，可用在线模型生成标题。',
  ],
  'mobile.settings.force_restore_confirm': [
    'Re-download local zero-byte files from the server. Continue?',
    '将从服务器重新下载本机大小为 0 的文件，确定继续？',
  ],

  'mobile.computer.offline_hint': ['This computer is offline', '这台电脑已离线'],
  'mobile.computer.queue_hint': [
    'Write now; it sends when the reply finishes',
    '可以先写，回复结束后自动发送',
  ],
  'mobile.computer.compose_hint': ['Message this computer…', '给这台电脑发消息…'],

  'mobile.chat.error_generic': [
    'The reply failed. Try again in a moment.',
    '回复失败，请稍后再试。',
  ],
  'mobile.chat.error_details': ['Details', '详情'],
  'mobile.chat.processing': ['Working…', '处理中…'],
  'mobile.chat.preparing': ['Preparing the chat…', '正在准备对话…'],
  'mobile.chat.busy': [
    'This chat is still replying. Wait a moment before sending.',
    '这个对话还在回复，请稍后再发送。',
  ],
  'mobile.chat.cloud_type_ahead': [
    'Replying — keep typing, send when it finishes…',
    '正在回复，可以先写，结束后再发送…',
  ],
  'mobile.chat.message_undrawn': ["This message can't be shown in full.", '这条消息无法完整显示。'],
  'mobile.screen_failed': ['This screen stopped working.', '这个页面出了问题。'],
  'mobile.not_loaded': ["Orbel couldn't be loaded", 'Orbel 加载失败'],
  'mobile.part_not_loaded': ["This part of Orbel couldn't be loaded.", '这部分加载失败。'],
  'mobile.not_loaded.retry': ['Try again', '重试'],
  'mobile.screen_failed.retry': ['Open it again', '重新打开'],
} satisfies TextTable
