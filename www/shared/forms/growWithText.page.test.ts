/*
 * Mounts a text field in a real browser and turns the screen from 700 to 375 pixels wide, where
 * the same text needs more lines and the area must grow.
 */
import { expect, test, vi } from 'vitest'
import { page } from 'vitest/browser'
import { createApp, h } from 'vue'
import FormField from './FormField.vue'

// Hoisted above the imports, because `growWithText.ts` asks `CSS.supports` just once, while it
// loads.
vi.hoisted(() => vi.spyOn(CSS, 'supports').mockReturnValue(false))

test('an older phone shows the whole of a long text, also when it is turned', async () => {
  await page.viewport(700, 375)
  await expect.poll(() => innerWidth).toBe(700)
  const form = document.body.appendChild(document.createElement('main'))
  const modelValue = '检查钢筋间距与保护层厚度。'.repeat(20)
  createApp(() => h(FormField, { type: 'textarea', modelValue })).mount(form)
  const area = form.querySelector('textarea') as HTMLElement
  const before = area.clientHeight
  await page.viewport(375, 700)
  await expect.poll(() => area.clientHeight).toBeGreaterThan(before)
  expect(area.scrollHeight).toBe(area.clientHeight)
})
