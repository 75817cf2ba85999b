/*
 * Checks how a text field deals with typing, with its owner's value and with input methods, partly
 * by real key presses and partly by dispatched events. The owner's value wins over what is typed,
 * except while an input method is composing. `draw` puts a button beside the field, for the test
 * of what happens when something else is tapped.
 */
import { afterEach, expect, test } from 'vitest'
import { userEvent } from 'vitest/browser'
import { h, nextTick, ref } from 'vue'
import { drawn } from '../testing'
import TextField, { type TextFieldEvent } from './TextField.vue'

let remove = () => {}
afterEach(() => remove())

/**
 * `props` is a function so that it runs within the render: a ref read there draws the field again
 * when it changes.
 */
function draw(props: () => Record<string, unknown>) {
  const { frame, remove: undo } = drawn(() => h('div', [h(TextField, props()), h('button', '保存')]))
  remove = undo
  const field = frame.querySelector('input')
  const button = frame.querySelector('button')
  if (!field || !button) throw new Error('nothing drawn')
  return { field, button }
}

test('shows what its owner holds, also when that did not change', async () => {
  const quantity = ref('12')
  const { field } = draw(() => ({
    value: quantity.value,
    onInput: ({ detail }: TextFieldEvent) => {
      if (/^\d*$/.test(detail.value)) quantity.value = detail.value
    },
  }))
  await userEvent.click(field)
  // The caret stands behind the 1. The owner refuses "1a2", so the field goes back to "12" without
  // losing the caret, and the 5 lands there: "152", caret at 2.
  await userEvent.keyboard('{Home}{ArrowRight}a5')
  expect(field.value).toBe('152')
  expect(field.selectionStart).toBe(2)
  quantity.value = '99'
  await nextTick()
  expect(field.value).toBe('99')
})

test('keeps its text where an engine resets the fields on the way back to the page', async () => {
  const note = ref('少糖')
  const { frame, remove: undo } = drawn(() => h('form', [h(TextField, { value: note.value }), h(TextField)]))
  remove = undo
  const texts = () => [...frame.querySelectorAll('input')].map(({ value }) => value)
  const [, typed] = frame.querySelectorAll('input')
  if (typed) await userEvent.type(typed, '1层')
  note.value = '少糖，多冰'
  await nextTick()
  // A reset puts each field back to its default value, so both the bound text and the one only
  // typed would be lost if that default were out of date.
  frame.querySelector('form')?.reset()
  expect(texts()).toEqual(['少糖，多冰', '1层'])
})

test('the text that `edit` returns takes the place of the typed one', async () => {
  const { field } = draw(() => ({ edit: ({ detail }: TextFieldEvent) => detail.value.replace(/\D/g, '') }))
  await userEvent.type(field, '1a2')
  expect(field.value).toBe('12')
})

test('a number that is typed after the first tap takes the place of the shown one, after the next it joins it', async () => {
  const { field } = draw(() => ({ value: '39.90', replaces: true, edit: ({ detail }: TextFieldEvent) => detail.value }))
  await userEvent.click(field)
  // The selection may come a little after the click, so typing waits until it starts at 0. The
  // second click must not select again, which is why 80 is added to 12.
  await expect.poll(() => field.selectionStart).toBe(0)
  await userEvent.keyboard('12')
  expect(field.value).toBe('12')
  await userEvent.click(field)
  await userEvent.keyboard('{End}80')
  expect(field.value).toBe('1280')
})

test('leaves an input method alone until it has composed its text', async () => {
  const events: string[] = []
  const { field } = draw(() => ({
    value: '',
    onInput: ({ detail }: TextFieldEvent) => events.push(`input ${detail.value}${detail.composing ? '...' : ''}`),
    onConfirm: () => events.push('confirm'),
  }))
  // Sets the text before the event, in the order of a real input method. The owner holds an empty
  // value throughout, so a field that followed it too early would lose "mian".
  const compose = (text: string) => {
    field.value = text
    field.dispatchEvent(new InputEvent('input', { isComposing: true }))
  }
  field.focus()
  field.dispatchEvent(new CompositionEvent('compositionstart'))
  compose('mian')
  await nextTick()
  expect([field.value, events]).toEqual(['mian', ['input mian...']])
  // This Enter belongs to the input method, which takes it to accept its text; only the one after
  // the composition confirms.
  field.dispatchEvent(new KeyboardEvent('keydown', { key: 'Enter', isComposing: true }))
  expect(events).not.toContain('confirm')

  compose('面')
  // Now the final text is told without the composing mark, and the owner's empty value applies
  // again.
  field.dispatchEvent(new CompositionEvent('compositionend'))
  await nextTick()
  expect(events.at(-1)).toBe('input 面')
  expect(field.value).toBe('')
  field.dispatchEvent(new KeyboardEvent('keydown', { key: 'Enter' }))
  expect(events.at(-1)).toBe('confirm')
})

test('is left before the tap arrives, even where a tap keeps the focus', () => {
  const events: string[] = []
  const { field, button } = draw(() => ({ onBlur: () => events.push('blur') }))
  button.addEventListener('click', () => events.push('tap'))
  field.focus()
  // `click()` doesn't move the focus by itself, so the blur has to be brought about before the
  // button's own listener runs.
  button.click()
  expect(events).toEqual(['blur', 'tap'])
})
