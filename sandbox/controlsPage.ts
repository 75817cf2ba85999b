/*
 * Builds one HTML page from the registered controls and the named seed records, with styles and
 * script inline. Each control becomes a form, grouped by family; the script posts a form's fields
 * as JSON to `/control/` and the control's name, and shows the answer below it. The names are read
 * from `db` when the page is built, so they are those of that moment.
 */
import { controls } from './families'
import { db } from './kit'

/**
 * Turns the characters that HTML reads as markup into numeric references: `<` becomes `&#60;`.
 */
const escaped = (text: string) => text.replace(/[&<>"]/g, (c) => `&#${c.charCodeAt(0)};`)

/**
 * A field's trailing question mark means optional: `price?` gives an input named `price` that may
 * stay empty, while `skuId` is required. The placeholder keeps the mark, so the user sees the
 * difference.
 */
function form(name: string, fields: string[]): string {
  const inputs = fields.map((field) => {
    const key = field.replace('?', '')
    return `<input name="${key}" placeholder="${field}" list="names" ${field === key ? 'required' : ''} autocomplete="off">`
  })
  return `<form data-control="${name}"><button>${name}</button>${inputs.join('')}<pre hidden></pre></form>`
}

/** A button for every control: here one plays the merchant, the network and the clock. */
export function controlsPage(): string {
  // A Map keeps the order of insertion, so sections follow the order of the families and forms the
  // order of their controls.
  const groups = new Map<string, string[]>()
  for (const [name, { family, fields }] of controls) {
    groups.set(family, [...(groups.get(family) ?? []), form(name, fields)])
  }
  const sections = [...groups].map(([family, forms]) => `<section><h2>${family}</h2>${forms.join('')}</section>`)
  const names = Object.entries(db.names)
  // In the script, `read` replaces a seed name by its id and leaves other text as it is. A key
  // ending in `Ids` is split at commas and spaces into a list, each part looked up by itself.
  // Empty inputs are left out of the body, so an optional field arrives as missing, not as an
  // empty text. The backslash in `\\s` is doubled because this template would swallow a single
  // one. A `null` result shows as "Done".
  return `<!doctype html>
<html lang="en">
<meta charset="utf-8">
<meta name="viewport" content="width=device-width">
<title>Sandbox</title>
<style>
  body { margin: 0 auto; max-width: 1080px; padding: 32px 24px 64px; background: #fffaf6; color: #1d2129; font: 15px/1.5 system-ui, 'Noto Sans SC', 'Noto Sans CJK SC', sans-serif }
  h1 { margin: 0; font-size: 26px } h1 + p { margin: 4px 0 24px; color: #4e5969 }
  main { columns: 2 400px; column-gap: 20px }
  section, details { break-inside: avoid; margin: 0 0 20px; padding: 16px 20px; border-radius: 16px; background: #fff; box-shadow: 0 1px 3px #0001 }
  h2 { margin: 0 0 10px; color: #86909c; font-size: 13px; letter-spacing: .06em; text-transform: uppercase }
  form { display: flex; flex-wrap: wrap; gap: 8px; padding: 8px 0 }
  form + form { border-top: 1px solid #f2f3f5 }
  button { padding: 7px 14px; border: 0; border-radius: 999px; background: #fff1eb; color: #d9480f; font: 600 14px/1.4 inherit; cursor: pointer }
  button:hover { background: #ff6e39; color: #fff }
  input { flex: 1 1 90px; min-width: 0; padding: 6px 10px; border: 1px solid #e5e6eb; border-radius: 8px; font: inherit }
  pre { flex-basis: 100%; max-height: 260px; margin: 0; padding: 10px; overflow: auto; border-radius: 8px; background: #f7f8fa; font-size: 12px; white-space: pre-wrap; overflow-wrap: anywhere }
  pre.failed { background: #fff1f0; color: #c9302c }
  summary { cursor: pointer; font-weight: 600 } td { padding: 3px 16px 3px 0; font-size: 13px } td + td { font-family: monospace; user-select: all }
</style>
<h1>酥禾仓 sandbox</h1>
<p>Play everybody else: merchants, other buyers, the network, the clock. Where an id is asked for, a name of the seed data does as well.</p>
<details><summary>${names.length} named seeds</summary><table>${names.map(([label, id]) => `<tr><td>${escaped(label)}<td>${id}`).join('')}</table></details>
<datalist id="names">${names.map(([label]) => `<option value="${escaped(label)}">`).join('')}</datalist>
<main>${sections.join('')}</main>
<script>
  const names = ${JSON.stringify(db.names)}
  const read = (key, text) => key.endsWith('Ids') ? text.split(/[,\\s]+/).map((one) => names[one] ?? one) : names[text] ?? text
  document.addEventListener('submit', async (event) => {
    event.preventDefault()
    const { target: form } = event
    const given = [...new FormData(form)].filter(([, text]) => text).map(([key, text]) => [key, read(key, text)])
    const answer = await fetch('/control/' + form.dataset.control, { method: 'POST', headers: { 'content-type': 'application/json' }, body: JSON.stringify(Object.fromEntries(given)) })
    const result = await answer.json()
    const shown = form.querySelector('pre')
    shown.hidden = false
    shown.className = answer.ok ? '' : 'failed'
    shown.textContent = result === null ? 'Done' : result.error ?? JSON.stringify(result, null, 2)
  })
</script>
</html>`
}
