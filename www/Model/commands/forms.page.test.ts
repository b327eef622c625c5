/*
 * Runs the conversion button and the sign-in form against a small page in a real browser, where
 * focus and computed styles work. The page is built anew before each test, and the bind functions
 * are called afterwards because they look up their elements at once.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { bindModelConversion } from './convertModel'
import { bindSignInForm } from './signInForm'

beforeEach(() => {
  // One field has text from the start and the other is empty, so both states of a label can be
  // seen right after binding.
  document.body.innerHTML = `
    <button id="bn_handleModel"></button><p id="status"></p><p id="code" style="display: none"></p>
    <ul><li class="tab active"><a href="#up"></a></li><li class="tab"><a href="#in"></a></li></ul>
    <div class="tab-content form">
      <div id="up"><label></label><input value="Ann"></div>
      <div id="in"><label></label><input></div>
    </div>`
})

afterEach(() => {
  vi.restoreAllMocks()
  document.body.replaceChildren()
})

const find = (selector: string) => document.querySelector(selector) as HTMLInputElement

test.each([
  [500, '模型转换失败或超时，请重试！', 'none'],
  [200, '<b>done</b>', 'block'],
])('a conversion that ends with %d', async (status, shown, code) => {
  vi.spyOn(window, 'fetch').mockResolvedValue(new Response('<b>done</b>', { status }))
  bindModelConversion()
  find('button').click()
  // Nothing is awaited since the click: the button must be disabled before the server answers.
  expect(find('button').disabled).toBe(true)
  await vi.waitFor(() => expect(find('button').disabled).toBe(false))
  expect([find('#status').textContent, find('#code').style.display]).toEqual([shown, code])
})

test('labels make way for text, and a tab shows its pane', () => {
  bindSignInForm()
  const classes = () => Array.from(document.querySelectorAll('label'), ({ className }) => className)
  expect(classes()).toEqual(['active', ''])
  find('[href="#in"]').click()
  const panes = ['#up', '#in'].map((pane) => getComputedStyle(find(pane)).display)
  expect([panes, find('.tab.active a').getAttribute('href')]).toEqual([['none', 'block'], '#in'])
  const field = find('#in input')
  field.focus()
  field.value = 'pasted'
  // Setting `value` from a script fires no event, so the test sends it.
  field.dispatchEvent(new Event('input'))
  expect(classes()[1]).toBe('active highlight')
  field.blur()
  expect(classes()[1]).toBe('active')
})
