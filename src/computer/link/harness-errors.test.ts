import { expect, it } from 'vitest'
import { refusalOf, workspaceFileErrorText } from './harness-errors'

it.each([
  [
    { code: 'password_locked', message: 'locked', retryAfterSec: 61 },
    '错误次数太多，约 2 分钟后再试',
  ],
  [{ code: 'password_locked', message: 'locked' }, '错误次数太多，约 1 分钟后再试'],
  [{ code: 'host_timeout', message: 'host_timeout' }, '电脑没有及时响应，请稍后再试'],
  // Words that were written for people stay; bare codes mean nothing to them.
  [{ code: 'busy', message: 'The disk is full' }, 'The disk is full'],
  [{ code: 'x', message: 'INTERNAL_7' }, '电脑没有完成这个请求，请稍后再试'],
])('%j reads "%s"', (payload, text) => {
  expect(refusalOf(payload)).toMatchObject({ message: text, code: payload.code, payload })
})

it.each([
  ['host_timeout: workspace.read', '电脑没有及时返回这个文件，请稍后再试。'],
  ['unsupported frame: workspace.read', '当前协议版本不支持'],
  ['not_found', '暂时取不到这个文件，请确认电脑在线后再试。'],
  ['The file was moved', 'The file was moved'],
])('a file that fails with "%s" says "%s"', (message, text) => {
  expect(workspaceFileErrorText(new Error(message))).toBe(text)
})
