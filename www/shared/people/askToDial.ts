/*
 * Dials through `runtime` only after the user has agreed to the number shown.
 */
import { showConfirm } from '../dialogs/dialogs'
import { runtime } from '../runtime/runtime'

export async function askToDial(number: string): Promise<void> {
  const agreed = await showConfirm({ title: '提示', message: `是否拨打${number}?`, no: '取消', yes: '拨打' })
  if (agreed) runtime.dial(number)
}
