/*
 * Plays several rounds on one phone: each writes a bent page straight into the sandbox's store,
 * opens the shop's home and holds what is shown against the verdict that came with the bent text.
 * The two listeners are set before the first page opens, and their lists are kept through all
 * rounds. The first problem ends the story as its text; undefined means that every round passed.
 */
import { spus } from '../../../../sandbox/families/catalog'
import { db, named } from '../../../../sandbox/kit'
import { bendDecoration } from '../bentDecorations'
import { showPlace } from '../hurriedPhone'
import type { Story } from '../runChaos'

/**
 * Shops' pages made by people who know no rules. Each is drawn, or gives way to one text, between bars that work. None
 * breaks the app, runs a script, loads anything from elsewhere or leads out of the app.
 */
const PAGES = 4

const ERRORS = /加载失败，请稍后重试|该店铺装修版本已不支持/

const story: Story = async ({ page, url, luck, story }) => {
  const shopId = named('shop.full')
  const spuIds = spus().flatMap((one) => (one.shopId === shopId ? one.id : []))
  const strangers: string[] = []
  const faults: string[] = []
  page.on('request', (request) => {
    const { hostname, protocol } = new URL(request.url())
    // Only http and https count, so data: and blob: pass. A sandbox host needs a name before
    // `.sandbox.test`.
    if (/^http/.test(protocol) && !/^(127\.0\.0\.1|.*\.sandbox\.test)$/.test(hostname)) strangers.push(request.url())
  })
  page.on('pageerror', (error) => faults.push(String(error)))

  await showPlace(page)

  for (let i = 0; i < PAGES; i++) {
    const { text, bend, isValid } = bendDecoration(spuIds, luck)
    story.push(`${bend}: ${text.length > 600 ? `${text.slice(0, 600)}… (${text.length})` : text}`)
    db.storefront.decorations.set(shopId, text)
    await page.goto(`${url}pages/supplier/home?id=${shopId}`)

    const shown = page.locator('.decoration, .empty-state').first()
    await shown.waitFor({ timeout: 15_000 })
    // Probes the middle of the first block, at most 20 px below its top: 300 px high is probed at
    // 20, 30 px high at 15. Without a block nothing counts as covered.
    const isCovered = await page.evaluate(() => {
      const block = document.querySelector('.block')
      const { left = 0, top = 0, width = 0, height = 0 } = block?.getBoundingClientRect() ?? {}
      const seen = document.elementFromPoint(left + width / 2, top + Math.min(20, height / 2))
      return block !== null && !block.contains(seen)
    })
    if (isCovered) return 'something covers the first block'
    const area = page.locator('.host-page__area')
    for (let step = 0; step < 4; step++) {
      await area.evaluate((element) => (element.scrollTop += 900))
      await page.waitForTimeout(30)
    }
    const seen = await page.evaluate(() => {
      const scroller = document.querySelector('.host-page__area')
      return {
        isDrawn: document.querySelector('.decoration') !== null,
        says: document.querySelector('.empty-state')?.textContent ?? '',
        failedBlocks: document.querySelectorAll('.component-error').length,
        isTooWide: scroller !== null && scroller.scrollWidth > scroller.clientWidth,
        isHacked: 'hacked' in window,
      }
    })
    // Wrong both ways: a valid page that gives way to a text, and a broken one that is drawn.
    if (seen.isDrawn !== isValid) return `${isValid ? 'a valid' : 'a broken'} page is ${isValid ? 'not ' : ''}drawn`
    if (!isValid && !ERRORS.test(seen.says)) return `a broken page says: ${seen.says}`
    if (seen.failedBlocks) return `${seen.failedBlocks} blocks could not be drawn`
    if (seen.isTooWide) return 'the page is wider than the phone'
    if (seen.isHacked) return 'a script ran'
    if (strangers.length) return `the page asked ${strangers[0]}`
    if (faults.length) return faults[0]

    // The bar must still lead on. If it doesn't, the click or the wait throws instead of returning
    // a text.
    await page.getByText('商品分类').last().click({ timeout: 10_000 })
    await page.waitForURL(/supplier\/category\?/)
  }
  return undefined
}
export default story
