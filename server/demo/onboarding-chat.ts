import { formatDeliveryLink } from '@/vault/workspace/delivery-links'
import type { DemoChat } from './demo-chat'

const WEEK = `| 时间 | 安排 | 谁来带 |
| --- | --- | --- |
| 周一上午 | 领电脑、开账号、认识同组的人 | 组长 |
| 周一下午 | 自己装好开发环境，记下卡住的地方 | 结对同事 |
| 周二 | 旁听一次客户电话，读三份用户反馈 | 客服 |
| 周三 | 改一个小问题，当天上线 | 结对同事 |
| 周四 | 画一张系统草图，讲给别人听 | 组长 |
| 周五 | 半小时聊聊：什么顺手，什么别扭 | 组长 |`

export const onboardingChat: DemoChat = {
  title: '新同事的第一周',
  hoursAgo: 1,
  isUnread: true,
  files: { '新同事/第一周.md': `# 新同事的第一周\n\n${WEEK}\n` },
  messages: [
    {
      role: 'user',
      content: '下周一有新的开发同事入职，帮我排一下第一周。我希望她周三就能改点东西上线。',
    },
    {
      role: 'assistant',
      tools: [
        { toolName: 'time.now', arguments: '{}', summary: '查看今天的日期', durationMs: 1 },
        {
          toolName: 'workspace.write',
          arguments: '{"path":"新同事/第一周.md"}',
          summary: '/workspace/新同事/第一周.md',
          durationMs: 36,
        },
      ],
      content: `可以。关键是**周一就把环境装好**，周三挑一个看得见效果的小问题。

${WEEK}

周末前请你先做两件事：

- [ ] 申请好电脑和账号，别让她第一天干等
- [ ] 挑两三个适合新人的小问题，写清楚怎么验证

表格也存成了文件，可以直接转发：${formatDeliveryLink('/workspace/新同事/第一周.md')}`,
    },
  ],
}
