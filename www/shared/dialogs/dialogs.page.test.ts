/*
 * Opens the real dialogs and toasts in a browser, presses their buttons and checks what their
 * promises answer. Escape plays the phone's back key. The queue in `dialogs` lives as long as the
 * module, so the tests share it, and each must close what it opens.
 */
import { expect, test, vi } from 'vitest'
import { page, userEvent } from 'vitest/browser'
import { onBackKey } from '../wayBack/backKey'
import { showAlert, showConfirm, showToast } from './dialogs'
import { showPrompt } from './prompt'
import '../app.css'

test('dialogs wait for each other, and each one gets its own answer', async () => {
  const answers: unknown[] = []
  showAlert('第一个').then(() => answers.push('dismissed'))
  showConfirm({ message: '第二个', no: '取消', yes: '确定' }).then((answer) => answers.push(answer))
  showConfirm({ message: '第三个', no: '不要', yes: '拨打' }).then((answer) => answers.push(answer))

  await expect.element(page.getByText('第一个')).toBeVisible()
  await page.getByRole('button', { name: '确认' }).click()
  await expect.element(page.getByText('第二个')).toBeVisible()
  // The second question is already on the screen here, but its promise is still open.
  expect(answers).toEqual(['dismissed'])
  await page.getByRole('button', { name: '取消' }).click()
  // Only the third dialog has this label, so the click waits until the second one has left.
  await page.getByRole('button', { name: '拨打' }).click()
  await expect.poll(() => answers).toEqual(['dismissed', false, true])
})

test('a refusal without a reason still says something', async () => {
  const dismissed = showAlert(undefined)
  await expect.element(page.getByRole('dialog').getByText('操作失败')).toBeVisible()
  await page.getByRole('button', { name: '确认' }).click()
  await dismissed
  // An empty text counts as missing, just like undefined.
  showToast('')
  await expect.poll(() => document.querySelector('.van-toast')?.textContent).toBe('操作失败')
})

test('news that arrive while a question is open leave it readable', async () => {
  const answer = showConfirm({ message: '确认要切换用户？', no: '取消', yes: '确认' })
  await expect.element(page.getByText('确认要切换用户？')).toBeVisible()
  showToast('“六层柱”提交成功')
  await expect.element(page.getByText('“六层柱”提交成功')).toBeVisible()
  const [news, question] = ['.van-toast', '.van-dialog'].map(
    (name) => document.querySelector(name) as Element,
  )
  // While a dialog is open the toast moves from the middle to the top, so it must end above the
  // question.
  expect(news.getBoundingClientRect().bottom).toBeLessThan(question.getBoundingClientRect().top)
  // Without an answer here, the dialogs of later tests would wait forever.
  await page.getByRole('button', { name: '取消' }).click()
  await answer
})

test('the back key dismisses a dialog before it leaves the page', async () => {
  const leave = vi.fn()
  onBackKey(leave)
  const answer = showConfirm({ message: '确认？', no: '取消', yes: '确定' })
  await expect.element(page.getByText('确认？')).toBeVisible()
  await userEvent.keyboard('{Escape}')
  // Undefined, not false: going back is kept apart from pressing the "no" button.
  expect(await answer).toBeUndefined()
  expect(leave).not.toHaveBeenCalled()
  // While the dialog leaves, the key still belongs to it.
  await expect
    .poll(async () => {
      await userEvent.keyboard('{Escape}')
      return leave.mock.calls.length
    })
    .toBe(1)
})

test('a question keeps its buttons where the keyboard leaves a phone on its side hardly any room', async () => {
  await page.viewport(812, 175)
  const answer = showPrompt({ title: '新建项目', message: '请输入您要创建的项目名称：' })
  const yes = page.getByRole('button', { name: '确定' })
  await expect.element(yes).toBeVisible()
  const dialog = document.querySelector('.van-dialog') as HTMLElement
  // The one pixel allows for rounding in the layout.
  expect(yes.element().getBoundingClientRect().bottom).toBeLessThan(dialog.getBoundingClientRect().bottom + 1)
  await userEvent.keyboard('{Escape}')
  expect(await answer).toBeUndefined()
  // The small viewport would otherwise stay for whatever runs next on this page.
  await page.viewport(375, 700)
})
