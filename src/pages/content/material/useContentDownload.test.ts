/*
 * Checks the names under which attachments are saved and the words a buyer reads when saving
 * fails.
 */
import { expect, test } from 'vitest'
import { attachmentFileName, downloadFailureText } from './useContentDownload'

const file = (name: string, extension = '', url = '') =>
  attachmentFileName({ id: '1', kind: 'attachment', name, extension, url, objectKey: '' })

// Only what follows the last slash is kept, and forbidden signs become underscores: 'a/b:c?.pdf'
// ends as 'b_c_.pdf'.
test.each([
  [file('a/b:c?.pdf', 'pdf'), 'b_c_.pdf'],
  [file('价目表', '.XLSX'), '价目表.xlsx'],
  [file('', '', 'https://cdn.test/a/b.PNG?sign=1.x'), '附件.png'],
  [file('..\\..\\'), '附件'],
])('a file is saved as %s', (name, expected) => expect(name).toBe(expected))

// The third case has both texts, and `message` wins over `errMsg`.
test.each([
  [{ code: 13900002, message: 'x' }, '系统文件目录暂不可写，请重新选择“下载”目录后重试'],
  [{ errMsg: 'download:fail Permission denied' }, '没有文件保存权限，请在系统设置中开启权限'],
  [Object.assign(new Error('网络连接失败'), { errMsg: 'request:fail Failed to fetch' }), '网络连接失败'],
  [new Error('下载失败(403)'), '附件下载地址已失效，请刷新页面后重试'],
  [new Error('取消选择'), '已取消选择下载位置'],
  [new Error('下载失败(500)'), '下载失败(500)'],
  [undefined, '附件下载失败，请稍后重试'],
])('%o is told as "%s"', (failure, text) => expect(downloadFailureText(failure)).toBe(text))
