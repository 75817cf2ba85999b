/*
 * Turns a jump type and target text from the server into a checked destination, and then acts on
 * it. `resolveJumpTarget` only decides and has no side effects; `navigateByJumpTarget` opens a
 * page or shows a toast, and does nothing for `none`.
 */
import { openPage } from '@/base/navigation/router'
import { isValidPagePath, type PageQuery } from '@/base/pagePath'
import { toast } from '@/host/ui'

/** As the server sets them: 0 none, 1 product, 2 activity, 3 category, 4 web page, 5 page of the app */
export interface JumpRecord {
  jumpType: number
  jumpTarget: string
}
export type JumpTarget =
  | { type: 'route'; url: string; params: PageQuery }
  | { type: 'external'; url: string }
  | { type: 'none' | 'activity-unsupported' | 'invalid' }

export function resolveJumpTarget({ jumpType: type, jumpTarget }: JumpRecord): JumpTarget {
  const target = jumpTarget.trim()
  // This must come before the check for an empty target: a record of type 0 with no target would
  // otherwise become `invalid` and show an error toast.
  if (type === 0) return { type: 'none' }
  if (!target) return { type: 'invalid' }
  if (type === 1) return { type: 'route', url: '/pages/product/detail', params: { id: target } }
  if (type === 2) return { type: 'activity-unsupported' }
  if (type === 3) return { type: 'route', url: '/pages/category/index', params: { categoryId: target } }
  // A target with `http:` or with a space inside fails the pattern and falls through to `invalid`.
  if (type === 4 && /^https:\/\/\S+$/i.test(target)) return { type: 'external', url: target }
  if (type === 5 && isValidPagePath(target)) return { type: 'route', url: target, params: {} }
  return { type: 'invalid' }
}

export function navigateByJumpTarget(target: JumpTarget): void {
  if (target.type === 'route') void openPage(target.url, target.params)
  else if (target.type === 'external') void openPage('/pages/web-view/index', { url: target.url })
  else if (target.type === 'activity-unsupported') toast({ title: '活动暂未开放' })
  else if (target.type === 'invalid') toast({ title: '广告链接无效' })
}
