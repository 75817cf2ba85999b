import type { Payment } from '../families/payment'
import { order, parts } from '../families/order'
import { shop } from '../families/shop'
import { toYuan } from '../money'

const escaped = (text: string) => text.replace(/[&<>"]/g, (c) => `&#${c.charCodeAt(0)};`)

/**
 * Keyed by the payment's payMethod; the colour becomes the page's --app variable.
 */
const looks = {
  1: { name: '微信支付', colour: '#07c160', mark: '微' },
  2: { name: '支付宝', colour: '#1677ff', mark: '支' },
}

function bill(payment: Payment): string {
  const { colour, name, mark } = looks[payment.payMethod]
  // Names just the shops whose parts this payment covers. A shop that isn't found leaves an empty
  // name in the list.
  const names = parts(payment.orderId)
    .filter(({ id }) => payment.subOrderIds.includes(id))
    .map(({ shopId }) => shop(shopId)?.shopName ?? '')
  // A payment in either status is settled, so the page offers no outcome any more, just the way
  // back.
  const isOver = payment.payStatus === 2 || payment.payStatus === 4
  // The number is sent as payStatus. The order matters: the style sheet gives the first button the
  // app's colour, so the main choice has to stay on top.
  const choices = [
    [2, '确认支付'],
    [3, '支付失败'],
    [1, '处理中'],
  ]
  // Sets the variable for the whole page; without a bill the header falls back to the grey in its
  // style.
  return `<style>:root { --app: ${colour} }</style>
<header><i>${mark}</i>${name}</header>
<main>
  <p>${escaped(names.join('、'))}</p>
  <h1><small>¥</small>${toYuan(payment.amount).toFixed(2)}</h1>
  <dl><dt>订单编号<dd>${order(payment.orderId)?.orderNo}<dt>付款方式<dd>账户余额</dl>
  ${isOver ? '<p>该订单已支付</p>' : choices.map(([status, text]) => `<button data-status="${status}">${text}</button>`).join('')}
  <button data-close>返回商家</button>
</main>`
}

/** Plays the app that was opened: a cashier for a payment, else a page that only leads back. */
export const cashierPage = (payment: Payment | undefined, url: string): string => `<!doctype html>
<html lang="zh-CN">
<meta charset="utf-8">
<meta name="viewport" content="width=device-width">
<title>收银台</title>
<style>
  * { box-sizing: border-box; margin: 0 }
  body { min-height: 100vh; background: #f5f6f8; color: #1d2129; font: 15px/1.6 system-ui, 'Noto Sans SC', 'Noto Sans CJK SC', sans-serif }
  header { display: flex; align-items: center; gap: 10px; padding: 18px 20px; background: var(--app, #4e5969); color: #fff; font-size: 18px; font-weight: 600 }
  i { display: grid; place-items: center; width: 30px; height: 30px; border-radius: 9px; background: #fff; color: var(--app); font: 700 17px/1 inherit }
  main { margin: 16px; padding: 32px 20px 20px; border-radius: 16px; background: #fff; text-align: center }
  p { color: #4e5969; overflow-wrap: anywhere }
  h1 { margin: 4px 0 24px; font-size: 44px; line-height: 1.2; font-variant-numeric: tabular-nums } small { margin-right: 4px; font-size: 24px }
  dl { display: grid; grid-template-columns: auto 1fr; gap: 10px 16px; margin-bottom: 28px; padding-top: 18px; border-top: 1px solid #f2f3f5; text-align: left; font-size: 14px }
  dt { color: #86909c } dd { text-align: right; overflow-wrap: anywhere }
  button { display: block; width: 100%; height: 48px; margin-top: 12px; border: 1px solid #e5e6eb; border-radius: 24px; background: #fff; color: #4e5969; font: 500 16px/1 inherit; cursor: pointer }
  button:first-of-type[data-status] { border: 0; background: var(--app); color: #fff; font-weight: 600 }
  button:disabled { opacity: .5 }
</style>
${
  payment
    ? bill(payment)
    : `<header>其他应用</header><main><p>${escaped(url)}</p><button data-close>返回商家</button></main>`
}
<script>
  document.addEventListener('click', async ({ target }) => {
    const button = target.closest('button')
    if (!button) return
    const { status } = button.dataset
    document.querySelectorAll('button').forEach((one) => (one.disabled = true))
    if (status) {
      const body = JSON.stringify({ paymentNo: ${JSON.stringify(payment?.paymentNo ?? '')}, payStatus: Number(status) })
      await fetch('settle', { method: 'POST', headers: { 'content-type': 'application/json' }, body }).catch(() => {})
    }
    parent.postMessage('close', '*')
  })
</script>
</html>`
