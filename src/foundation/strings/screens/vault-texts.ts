import type { TextTable } from '../text-table'

/** The notes vault: its browser, dialogs and sync notices. */
export const VAULT_TEXTS = {
  'vault.root': ['Notes root', '笔记根目录'],
  'vault.loading': ['Loading Notes…', '正在加载笔记…'],
  'vault.files_count': ['{count} files', '{count} 个文件', '{count} file'],
  'vault.empty.title': ['Notes', '笔记'],
  'vault.empty.body': [
    'Select a note from the sidebar or create a new one. Notes support [[wikilink]] navigation.',
    '从侧栏选择一篇笔记，或新建一篇。笔记之间可以用 [[双链]] 跳转。',
  ],
  'vault.login_required.title': ['Sign in to use Notes', '登录后即可使用笔记'],
  'vault.login_required.body': [
    'Each account has its own Notes, so accounts on the same device never mix.',
    '笔记按账号分开存放，同一台设备上的不同账号互不混淆。',
  ],

  'vault.search': ['Search notes', '搜索笔记'],
  'vault.search.results': ['Search results', '搜索结果'],
  'vault.search.clear': ['Clear search', '清除搜索'],
  'vault.search.empty': ['No matches found.', '没有找到匹配的内容。'],
  'vault.search.more': [
    'No more than {count} notes are shown. Search for more words to find others.',
    '最多显示 {count} 篇笔记。多输入几个字，可以找到其他笔记。',
  ],
  'vault.quick_switcher.hint': ['Quick open', '快速打开'],
  'vault.quick_switcher.placeholder': ['Open note…', '打开笔记…'],
  'vault.quick_switcher.empty': ['No matching notes.', '没有匹配的笔记。'],
  'vault.quick_switcher.create': ['Create “{name}.md”', '新建「{name}.md」'],

  'vault.new_note': ['New note', '新建笔记'],
  'vault.new_folder': ['New folder', '新建文件夹'],
  'vault.new.create': ['Create', '新建'],
  'vault.new.note_name': ['Note name', '笔记名称'],
  'vault.new.folder_name': ['Folder name', '文件夹名称'],
  'vault.new.only_dots': ['A name needs more than dots.', '名称不能只有句点。'],
  'vault.move': ['Move…', '移动…'],
  'vault.duplicate': ['Duplicate', '创建副本'],
  'vault.rename': ['Rename', '重命名'],
  'vault.delete': ['Delete', '删除'],
  'vault.delete_file': ['Delete file', '删除文件'],

  'vault.mode.source': ['Source', '源码'],
  'vault.mode.live': ['Live preview', '实时预览'],
  'vault.builtin_root_forbidden': [
    '"{name}" is a built-in folder name; you can\'t create or rename a file to that exact path. Put files under it instead (e.g. {name}/note.md).',
    '「{name}」是系统内置目录名，不能作为文件创建或重命名到该路径；请写到其下，例如 {name}/笔记.md。',
  ],
  'vault.builtin_readonly_hint': [
    'This folder opens in read-only preview by default; you can switch to edit when needed.',
    '这个文件夹默认以只读预览打开，需要时可切换到编辑。',
  ],
  'vault.miniprog_data_edit_warn': [
    'This is mini-app data (miniprog_data). Editing it by hand is not recommended and may break the app. Continue anyway?',
    '这是小程序的数据（miniprog_data）。不建议手动修改，可能导致小程序无法使用。仍要继续吗？',
  ],
  'vault.miniprog_data_edit_again': [
    'Confirm again: edit mini-app data?',
    '请再次确认：要编辑小程序的数据吗？',
  ],
  'vault.media_playback_failed': [
    'Could not play this media format with the built-in player.',
    '内置播放器无法播放这种格式。',
  ],
  'vault.unsupported_preview': [
    "This kind of file can't be previewed in the app.",
    '应用内无法预览这种文件。',
  ],

  'vault.rename_image': ['Rename image', '重命名图片'],
  'vault.delete_image': ['Delete image', '删除图片'],
  'vault.note_not_here': [
    '“{name}” is not among the Notes on this device. If it is in the cloud, turn on Notes sync in Settings to get it.',
    '这台设备的笔记里没有「{name}」。如果它在云端，请在设置里打开笔记同步。',
  ],
  'vault.image_not_found': ["This image can't be found in your Notes.", '在笔记里找不到这张图片。'],
  'vault.image_other_refs': [
    'Also used in {count} other notes.',
    '还有 {count} 篇笔记用到了它。',
    'Also used in {count} other note.',
  ],
  'vault.image_rename.title': ['Rename image', '重命名图片'],
  'vault.image_rename.body': ['Enter a new file name for the image.', '输入图片的新文件名。'],
  'vault.image_rename.confirm': ['Rename', '重命名'],
  'vault.image_delete.title': ['Delete image?', '删除这张图片？'],
  'vault.image_delete.body': [
    'This deletes the image file and removes it from this note.',
    '将删除图片文件，并从当前笔记中移除。',
  ],
  'vault.image_link_confirm.title': ['Other notes use this image', '其他笔记也用到了这张图片'],
  'vault.image_link_confirm.body': [
    '{count} other notes show this image:',
    '有 {count} 篇其他笔记引用了这张图片：',
    '{count} other note shows this image:',
  ],
  'vault.image_link_confirm.rename_hint': [
    'Update the links in these notes too, or only in this note?',
    '要同时更新这些笔记里的链接，还是只更新当前笔记？',
  ],
  'vault.image_link_confirm.rename_hint_file': [
    'Update the links in these notes too, or only rename the file?',
    '要同时更新这些笔记里的链接，还是只重命名文件？',
  ],
  'vault.image_link_confirm.delete_hint': [
    'Remove the image from these notes too, or only delete the file and remove it from this note?',
    '要同时从这些笔记里移除，还是只删除文件并从当前笔记移除？',
  ],
  'vault.image_link_confirm.only_current': ['Only this note', '仅当前笔记'],
  'vault.image_link_confirm.file_only': ['Only the file', '只改文件名'],
  'vault.image_link_confirm.update_all': ['These notes too', '这些笔记也更新'],

  'vault.move_dialog.eyebrow_note': ['Move note', '移动笔记'],
  'vault.move_dialog.eyebrow_file': ['Move file', '移动文件'],
  'vault.move_dialog.destination': ['Destination folder', '目标文件夹'],
  'vault.move_dialog.current_suffix': [' (current folder)', '（当前文件夹）'],
  'vault.move_dialog.will_move': ['Will be moved to: {path}', '将移动到：{path}'],
  'vault.move_dialog.exists': [
    'A file with the same name already exists in the destination folder.',
    '目标文件夹里已有同名文件。',
  ],
  'vault.move_dialog.refs_inside': [
    'Referenced files in this folder or its subfolders ({count}):',
    '这个文件夹及其子文件夹里被引用的文件（{count}）：',
  ],
  'vault.move_dialog.refs_hint': [
    'Checked files follow the move, keeping their folder layout. Folders left empty are removed. Links across Notes are updated either way. Images in this folder and anything in its subfolders are ticked by default.',
    '勾选的文件会一起移动，并保持原有的文件夹结构；移空的文件夹会被删除。无论是否勾选，笔记里的链接都会更新。默认勾选这个文件夹里的图片，以及子文件夹里的所有文件。',
  ],
  'vault.move_dialog.confirm': ['Move', '移动'],

  'vault.sync.failed': ['Sync failed', '同步失败'],
  'vault.sync.scanning': ['Scanning local files…', '正在扫描本地文件…'],
  'vault.sync.pulling': ['Checking for remote changes…', '正在检查远端变更…'],
  'vault.sync.pulling_page': [
    'Checking for remote changes… (page {index})',
    '正在检查远端变更…（第 {index} 页）',
  ],
  'vault.sync.uploading': [
    'Uploading {file} ({index}/{total})…',
    '正在上传 {file}（{index}/{total}）…',
  ],
  'vault.sync.downloading': [
    'Downloading {file} ({index}/{total})…',
    '正在下载 {file}（{index}/{total}）…',
  ],
  'vault.sync.deleting': [
    'Deleting {file} ({index}/{total})…',
    '正在删除 {file}（{index}/{total}）…',
  ],
  'vault.sync.verifying': [
    'Checking {file} ({index}/{total})…',
    '正在校验 {file}（{index}/{total}）…',
  ],
  'vault.sync.syncing': ['Syncing…', '同步中…'],
  'vault.sync.on_idle': ['Sync is on', '同步已开启'],
  'vault.sync.on_idle_hint': ['Changes sync automatically', '有改动时会自动同步'],
  'vault.sync.cellular_paused': ['Waiting for Wi‑Fi', '等待 Wi‑Fi'],
  'vault.sync.cellular_paused_hint': ['Sync is paused on cellular data', '使用移动数据时暂停同步'],
  'vault.sync.last_synced': ['Synced {time}', '{time} 已同步'],
  'vault.sync.partly': ['Not all notes are synced', '部分笔记未同步'],
  'vault.sync.problem.too_large': [
    'Not synced, larger than {limit}: {file}',
    '文件超过 {limit}，未同步：{file}',
  ],
  'vault.sync.problem.too_large_more': [
    'Not synced, larger than {limit}: {file} and {count} more',
    '文件超过 {limit}，未同步：{file} 及另外 {count} 个文件',
  ],
  'vault.sync.problem.account_full': [
    'Your cloud storage is full. What is new stays on this device until there is room.',
    '云端存储空间已满。新内容会先留在本机，有空间后再同步。',
  ],
  'vault.sync.problem.server_full': [
    "The server's disk is full. What is new stays on this device until there is room.",
    '服务器磁盘已满。新内容会先留在本机，有空间后再同步。',
  ],
  'vault.sync.problem.name_taken': [
    "A file and a folder can't have the same name. Rename one of them to get {file}",
    '文件和文件夹不能同名。请重命名其中一个，以便获取 {file}',
  ],
  'vault.sync.policy.recommended': [
    'Update the app for more stable sync.',
    '建议更新应用，同步会更稳定。',
  ],
  'vault.sync.policy.write_blocked': [
    'Update the app to keep uploading. Your local changes are kept and will upload after the update.',
    '需要更新应用才能继续上传。本地改动会保留，更新后自动上传。',
  ],
  'vault.sync.policy.blocked': [
    'Update the app to keep syncing. Your local files are not affected.',
    '需要更新应用才能继续同步。本地文件不受影响。',
  ],
  'vault.sync.policy.dismiss': ['Dismiss', '忽略'],
  'vault.sync.conflict.concurrent_edit': [
    '“{path}” was changed on two devices at once. The version from this device is kept as “{name}”.',
    '「{path}」在两台设备上同时被修改，本机的版本已另存为「{name}」。',
  ],
  'vault.sync.conflict.canonical_changed_since_promote': [
    '“{path}” changed on another device after you chose a version. Your choice is kept as “{name}”.',
    '你选定版本后，「{path}」又在其他设备上有了改动。你选的版本已另存为「{name}」。',
  ],
  'vault.sync.conflict.changed_while_writing': [
    '“{path}” was changed elsewhere while you were writing in it. That version is kept as “{name}”.',
    '你正在编辑「{path}」时，它在别处也有了改动。那个版本已另存为「{name}」。',
  ],
  'vault.sync.conflict.open': ['Open', '打开'],
  'vault.sync.conflict.dismiss': ['Dismiss', '忽略'],
  'vault.sync_conflict': ['Conflict copy', '冲突副本'],
  'vault.sync_conflict.use_as_canonical': ['Use this version', '使用这个版本'],
  'vault.sync_conflict.promoted': [
    '“{name}” now has the content of this copy.',
    '「{name}」已换成这个副本的内容。',
  ],
  'vault.sync_conflict.promote_failed': ["Couldn't use this version.", '无法使用这个版本。'],
  'vault.remote_missing': ['Missing on server', '服务器上缺失'],
  'vault.remote_missing.count': [
    '{count} files missing on the server',
    '{count} 个文件在服务器上缺失',
    '{count} file missing on the server',
  ],
  'vault.oversized_not_synced': ['Too large to sync', '文件过大，未同步'],
  'vault.reupload_local': ['Upload local version', '上传本地版本'],
  'vault.reupload_marked': [
    '“{name}” will upload at the next sync.',
    '「{name}」会在下次同步时上传。',
  ],
  'vault.reupload_failed': ["Couldn't upload the local version.", '无法上传本地版本。'],

  'vault.claim.title': ['Keep the notes already on this device?', '保留本机已有的笔记？'],
  'vault.claim.body': [
    "We found a Notes folder from before an upgrade. You can move it into this account's Notes; if sync is on, it will be merged with your cloud Notes.",
    '发现一个升级前留下的笔记文件夹。可以把它移入当前账号的笔记；开启同步时，会与云端笔记合并。',
  ],
  'vault.claim.count': [
    'The old Notes hold {count} items.',
    '旧笔记里有 {count} 项内容。',
    'The old Notes hold {count} item.',
  ],
  'vault.claim.accept': ['Move them here', '移入当前账号'],
  'vault.claim.skip': ['Skip and start empty', '跳过，从空白开始'],
  'vault.claim.working': ['Moving…', '正在移动…'],
  'vault.claim.skipping': ['Preparing empty Notes…', '正在准备空白笔记库…'],
  'vault.claim.error': ["Couldn't move the notes: {message}", '移动失败：{message}'],
  'vault.claim.phase.preparing': ['Preparing…', '准备中…'],
  'vault.claim.phase.moving': ['Moving files…', '正在移动文件…'],
  'vault.claim.phase.moving_count': [
    'Moving files… {done}/{total}',
    '正在移动文件… {done}/{total}',
  ],
  'vault.claim.phase.finishing': ['Finishing…', '即将完成…'],
} satisfies TextTable
