import { useState } from 'react'
import { ModalDialog } from '@/foundation/dialogs/ModalDialog'
import { PALETTE_SWATCHES } from '@/foundation/theme/palette'
import type { ColorPalette } from '@/foundation/theme/palette-tables'
import type { ThemePreference } from '@/foundation/theme/theme'
import { Banner } from '@/foundation/widgets/Banner'
import { IconButton } from '@/foundation/widgets/IconButton'
import {
  IconArchive,
  IconBook,
  IconChatBubble,
  IconCheck,
  IconChevronRight,
  IconClose,
  IconDots,
  IconHalfCircle,
  IconLogout,
  IconMoon,
  IconPencil,
  IconPin,
  IconPlus,
  IconSearch,
  IconSidebarRight,
  IconSun,
  IconTrash,
} from '@/foundation/widgets/icons'
import { Placeholder } from '@/foundation/widgets/Placeholder'
import { Row } from '@/foundation/widgets/Row'
import { Section } from '@/foundation/widgets/Section'
import { SegmentedControl } from '@/foundation/widgets/SegmentedControl'
import { Spinner } from '@/foundation/widgets/Spinner'
import { SwipeReveal } from '@/foundation/widgets/SwipeReveal'
import { TextArea, TextField } from '@/foundation/widgets/TextField'
import { Toast } from '@/foundation/widgets/Toast'
import { useTexts } from './language'

const PALETTES: [ColorPalette, string, string][] = [
  ['violet', 'Violet', '紫罗兰'],
  ['sky', 'Sky blue', '天空蓝'],
  ['mint', 'Soft mint', '薄荷绿'],
  ['peach', 'Soft peach', '蜜桃橙'],
  ['mist', 'Mist blue', '雾霭蓝'],
]

export function Rows() {
  const text = useTexts()
  const [theme, setTheme] = useState<ThemePreference>('auto')
  const [palette, setPalette] = useState<ColorPalette>('violet')
  const [sync, setSync] = useState(true)
  const forward = <IconChevronRight />

  return (
    <>
      <Section title={text('Appearance & language', '外观与语言')}>
        <div className="m-row is-stacked">
          <span className="m-row-title">{text('Appearance', '外观')}</span>
          <SegmentedControl
            label={text('Appearance', '外观')}
            value={theme}
            onChange={setTheme}
            options={[
              { value: 'auto', label: text('Auto', '自动'), icon: <IconHalfCircle /> },
              { value: 'light', label: text('Light', '浅色'), icon: <IconSun /> },
              { value: 'dark', label: text('Dark', '深色'), icon: <IconMoon /> },
            ]}
          />
        </div>
        <div className="m-row is-stacked">
          <span className="m-row-title">{text('Color theme', '主题色')}</span>
          <SegmentedControl
            stacked
            label={text('Color theme', '主题色')}
            value={palette}
            onChange={setPalette}
            options={PALETTES.map(([value, english, chinese]) => ({
              value,
              label: text(english, chinese),
              icon: <span className="m-swatch" style={{ background: PALETTE_SWATCHES[value] }} />,
            }))}
          />
        </div>
      </Section>
      <Section
        title={text('Chat & Notes', '聊天与笔记')}
        note={text('Off by default on cellular data.', '使用蜂窝数据时默认关闭。')}
      >
        <Row
          icon={<IconChatBubble size={20} />}
          title={text('Chat', '聊天')}
          detail={text('AI titles on', 'AI 标题已开启')}
          end={forward}
          onClick={() => {}}
        />
        <Row
          icon={<IconBook size={20} />}
          title={text('Notes', '笔记')}
          value={text('Synced 12:30', '已同步 12:30')}
          end={forward}
          onClick={() => {}}
        />
        <Row
          title={text('Sync', '同步')}
          detail={text(
            'Keep typing and sending while a reply is generating. Applies to chats without their own setting.',
            '生成回复时可继续输入并发送，适用于未单独设置的对话。',
          )}
          checked={sync}
          onClick={() => setSync(!sync)}
        />
        <Row title={text('Private Sync', '私密同步')} checked disabled onClick={() => {}} />
        <Row title={text('Cloud Storage', '云端存储')} value="12.4 MB / 1 GB" />
        <Row
          title={text('Tool calls per turn', '每轮工具调用次数')}
          end={<input className="m-input" type="number" defaultValue={25} aria-label="Calls" />}
        />
        <Row
          title={text('Allow write (Notes)', '允许写入（笔记）')}
          detail="Projects/2026"
          end={
            <IconButton label={text('Remove', '移除')}>
              <IconClose />
            </IconButton>
          }
        />
        <Row danger title={text('Delete Account', '注销账号')} end={forward} onClick={() => {}} />
      </Section>
    </>
  )
}

export function Buttons() {
  const text = useTexts()
  const [pressed, setPressed] = useState(true)
  return (
    <Section title={text('Buttons', '按钮')}>
      <div className="gallery-padded">
        <button type="button" className="m-button is-primary is-wide">
          {text('Sign in', '登录')}
        </button>
        <div className="gallery-line">
          <button type="button" className="m-button is-primary">
            <IconPlus /> {text('New chat', '新对话')}
          </button>
          <button type="button" className="m-button">
            {text('Cancel', '取消')}
          </button>
          <button type="button" className="m-button is-quiet">
            {text('Forgot password?', '忘记密码？')}
          </button>
          <button type="button" className="m-button is-danger">
            <IconTrash /> {text('Delete', '删除')}
          </button>
          <button type="button" className="m-button is-quiet is-danger">
            <IconLogout /> {text('Sign out', '退出登录')}
          </button>
          <button type="button" className="m-button is-primary" disabled>
            <Spinner /> {text('Saving…', '保存中…')}
          </button>
          <button type="button" className="m-button" disabled>
            {text('Next', '下一步')}
          </button>
          <button type="button" className="m-button is-small">
            {text('Retry', '重试')}
          </button>
          <button type="button" className="m-button is-primary is-small">
            {text('Claim', '领取')}
          </button>
        </div>
        <div className="gallery-line">
          <IconButton label={text('Search', '搜索')}>
            <IconSearch size={20} />
          </IconButton>
          <IconButton
            label={text('Chat details', '对话详情')}
            aria-pressed={pressed}
            onClick={() => setPressed(!pressed)}
          >
            <IconSidebarRight size={20} />
          </IconButton>
          <IconButton label={text('More', '更多')} disabled>
            <IconDots size={20} />
          </IconButton>
          <span className="m-badge">3</span>
          <span className="m-badge">9+</span>
          <span className="m-tag">{text('Private', '私密')}</span>
          <span className="m-tag is-accent">
            <IconPin /> {text('Pinned', '置顶')}
          </span>
        </div>
      </div>
    </Section>
  )
}

export function Fields() {
  const text = useTexts()
  return (
    <Section title={text('Fields', '输入')}>
      <div className="gallery-padded">
        <TextField
          label={text('Account', '账号')}
          placeholder={text('User name or email', '用户名或邮箱')}
        />
        <TextField
          label={text('Password', '密码')}
          type="password"
          defaultValue="secret"
          error={text('Wrong password.', '密码错误。')}
        />
        <TextField
          label={text('SMS code', '短信验证码')}
          inputMode="numeric"
          hint={text('Sent to 138 0000 0000', '已发送至 138 0000 0000')}
          end={
            <button type="button" className="m-button">
              {text('Send code', '获取验证码')}
            </button>
          }
        />
        <TextArea
          label={text('Soul', '灵魂设定')}
          defaultValue={text('Curious, brief and kind.', '好奇、简洁、友善。')}
        />
        <TextField label={text('Name', '名称')} defaultValue="Orbel" disabled />
      </div>
    </Section>
  )
}

export function Messages() {
  const text = useTexts()
  return (
    <Section title={text('Messages', '提示')}>
      <div className="gallery-padded">
        <Banner>{text('Notes sync waits for Wi‑Fi.', '笔记同步正在等待 Wi‑Fi。')}</Banner>
        <Banner tone="success">{text('Request submitted.', '申请已提交。')}</Banner>
        <Banner
          tone="warning"
          action={
            <button type="button" className="m-button is-small">
              {text('Update', '更新')}
            </button>
          }
        >
          {text('A newer version is recommended.', '建议更新到新版本。')}
        </Banner>
        <Banner tone="danger">
          {text(
            'The phone number is not registered yet. Create an account first.',
            '该手机号尚未注册，请先创建账号。',
          )}
        </Banner>
        <progress
          className="m-progress"
          value={0.4}
          aria-label={text('Moving files', '移动文件')}
        />
        <Placeholder icon={<Spinner />}>{text('Loading…', '加载中…')}</Placeholder>
        <Placeholder
          icon={<IconArchive size={24} />}
          title={text('No archived chats', '没有已归档的对话')}
          action={
            <button type="button" className="m-button">
              {text('Retry', '重试')}
            </button>
          }
        >
          {text(
            'Chats that you archive move here and stay out of the way.',
            '归档后的对话会移到这里，不再打扰你。',
          )}
        </Placeholder>
        <div className="m-menu" role="menu">
          <button type="button" role="menuitemradio" aria-checked className="m-menu-item">
            <IconCheck /> {text('Study computer', '书房电脑')}
          </button>
          <button type="button" role="menuitem" className="m-menu-item">
            <IconPencil size={16} /> {text('Rename', '重命名')}
          </button>
          <button type="button" role="menuitem" className="m-menu-item is-danger">
            <IconTrash /> {text('Delete', '删除')}
          </button>
        </div>
      </div>
    </Section>
  )
}

export function Swipes() {
  const text = useTexts()
  const [openRow, setOpenRow] = useState<number | null>(1)
  const action = () => {}
  return (
    <Section title={text('Rows that slide', '滑动的行')}>
      {[1, 2].map((row) => (
        <SwipeReveal
          key={row}
          openOnLongPress
          open={openRow === row}
          onOpenChange={(open) => setOpenRow(open ? row : null)}
          actions={[
            { key: 'pin', tone: 'pin', label: text('Pin', '置顶'), onClick: action },
            { key: 'archive', tone: 'archive', label: text('Archive', '归档'), onClick: action },
            { key: 'delete', tone: 'delete', label: text('Delete', '删除'), onClick: action },
          ]}
        >
          <Row
            icon={<IconChatBubble size={20} />}
            title={text('Weekend in Hangzhou', '杭州周末行程')}
            detail={text('12 messages', '12 条消息')}
            value={text('5m ago', '5分钟前')}
            onClick={action}
          />
        </SwipeReveal>
      ))}
    </Section>
  )
}

type Shown = 'alert' | 'long' | 'sheet' | 'toast' | null

export function Dialogs() {
  const text = useTexts()
  const [shown, setShown] = useState<Shown>(null)
  const close = () => setShown(null)
  const opener = (which: Shown, label: string) => (
    <button type="button" className="m-button" onClick={() => setShown(which)}>
      {label}
    </button>
  )

  return (
    <Section title={text('Dialogs', '对话框')}>
      <div className="gallery-padded gallery-line">
        {opener('alert', text('Alert', '提醒'))}
        {opener('long', text('Long alert', '长提醒'))}
        {opener('sheet', text('Sheet', '面板'))}
        {opener('toast', text('Toast', '轻提示'))}
      </div>
      {shown === 'toast' && <Toast>{text('Press back again to exit', '再按一次返回键退出')}</Toast>}
      {shown === 'alert' && (
        <ModalDialog
          title={text('Session expired', '登录已过期')}
          onClose={close}
          actions={
            <>
              <button type="button" className="m-button" onClick={close}>
                {text('Later', '稍后')}
              </button>
              <button type="button" className="m-button is-primary" onClick={close}>
                {text('Sign in', '登录')}
              </button>
            </>
          }
        >
          {text('Sign in again to go on with cloud chats.', '请重新登录，以继续使用云端对话。')}
        </ModalDialog>
      )}
      {shown === 'long' && (
        <ModalDialog
          ignoreBackdrop
          title={text('Notes on this phone', '此手机上的笔记')}
          onClose={close}
          actions={
            <>
              <button type="button" className="m-button is-primary" onClick={close}>
                {text('Move them to this account', '移入当前账号')}
              </button>
              <button type="button" className="m-button" onClick={close}>
                {text('Start with an empty library', '从空白笔记库开始')}
              </button>
            </>
          }
        >
          {text(
            'This phone holds 128 notes of an earlier installation. They can become part of your account, or stay where they are.',
            '此手机保存着早先安装留下的 128 篇笔记。你可以将它们并入当前账号，也可以保留在原处。',
          )}
        </ModalDialog>
      )}
      {shown === 'sheet' && (
        <ModalDialog
          kind="sheet"
          title={text('New secret', '新建密钥')}
          onClose={close}
          titleEnd={
            <IconButton label={text('Close', '关闭')} onClick={close}>
              <IconClose size={18} />
            </IconButton>
          }
          actions={
            <button type="button" className="m-button is-primary" onClick={close}>
              {text('Save', '保存')}
            </button>
          }
        >
          <div className="gallery-stack">
            <TextField label={text('Name', '名称')} placeholder="GITHUB_TOKEN" />
            <TextField label={text('Value', '内容')} type="password" />
          </div>
        </ModalDialog>
      )}
    </Section>
  )
}
