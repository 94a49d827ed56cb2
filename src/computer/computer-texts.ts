/**
 * The chats with a computer speak Chinese in every language of the app, apart from what the string
 * tables hold. All of it stands here, in link/harness-errors.ts and in session/failure-texts.ts.
 */
export const COMPUTER_TEXTS = {
  harnessBusy: '电脑正忙，空闲后自动发送',
  sessionBusy: '这条对话正在回复，结束后自动发送',
  conflict: '对话已变化，请确认后再发',
  signedOut: '你退出过登录，请确认后再发',
  imagesUploading: '图片还在上传，请稍后再发',
  imagesFailed: '有图片还没传完，请删除后重试',
  noVision: '当前模型不支持图片，请切换模型后再发',
  imageFormats: '只支持 JPEG、PNG、WebP、GIF',
  imageTooLarge: '单张图片不能超过 10MB',
  imageUnreadable: '无法读取这张图片',
  uploadFailed: '图片上传失败',
  uploadWithoutRef: '图片上传没有返回引用',
  uploadUnsupported: '当前协议版本不支持',

  cancel: '取消',
  edit: '编辑',
  send: '发送',
  stop: '停止',
  close: '关闭',
  attachment: '附件',
  addImage: '添加图片',
  removeImage: '移除图片',
  uploading: '上传中',
  you: '你',

  password: '访问密码',
  passwordNeeded: '需要访问密码',
  showPassword: '显示',
  hidePassword: '隐藏',
  connect: '连接',
  verifying: '正在验证…',
  connecting: '正在连接电脑',

  olderLeftOut: '较早的消息未加载。',
  requestFailed: '请求失败',
  continueReply: '点击继续回复',
  continueQuestion: '从上次停下的位置继续回复？',
  replyStopped: '回复已停止。',

  models: '这台电脑的模型',
  noModels: '电脑还没有可用的主模型。',
  model: '模型',
  reasoningEffort: '推理强度',
  current: '当前',

  offline: '电脑已离线',
  tapToRecheck: '点击重新检测',
  rechecking: '正在检测…',
  recheck: '重新检测',
  notConnected: '未连接电脑',
  turnOnRemote: '确认桌面端在设置里打开远程连接。',
  switchToLocal: '切换到本地任务',

  file: '文件',
  fileUnavailable: '暂时取不到这个文件，请确认电脑在线后再试。',
  slidesFailed: '无法用系统应用打开此演示文稿。',
}

export const readingFileText = (name: string) => `正在从电脑读取 ${name || COMPUTER_TEXTS.file}`

export const passwordExplanation = (hostName: string) =>
  `「${hostName}」需要输入访问密码。只会发送由密码算出的一次性凭证。`

export const sameAccountText = (accountLabel: string) =>
  `确认电脑端登录同一账号${accountLabel && `（当前账号 ${accountLabel}）`}。`

/** `count` messages go, the edited one among them. */
export const rewindNotice = (count: number) =>
  count > 1
    ? `编辑将从这条消息重新开始，后面 ${count} 条消息会被移除（含本条）。`
    : '编辑将从这条消息重新开始。'

export const rewindQuestion = (count: number) =>
  count > 1
    ? `编辑将从此处重新开始，并移除后面 ${count} 条消息（含本条）。确定继续？`
    : '编辑将从此处重新开始。确定继续？'
