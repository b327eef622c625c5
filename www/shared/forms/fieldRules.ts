import { showAlert } from '../dialogs/dialogs'
import { withoutLastBlank } from './numbers'

export interface FieldRule {
  /** Alert for an empty field. */
  empty: string
  accepts?: (text: string) => boolean
  /** Alert for a text that is not accepted. */
  wrong?: string
  /** Says what is accepted: beforehand where nobody could guess it, and for an amount once it can't be read. */
  takes?: string
}

const pattern = (expression: RegExp) => (text: string) => expression.test(text)

export const fieldRules = {
  name: {
    empty: '姓名不能为空',
    accepts: pattern(/^[A-Za-z0-9\u4E00-\u9FA5·]{1,10}$/),
    wrong: '请输入正确的姓名',
  },
  password: {
    empty: '密码不能为空',
    accepts: pattern(/^[A-Za-z0-9_]{6,20}$/),
    wrong: '密码格式有误',
    takes: '6至20位字母、数字或下划线',
  },
  mobile: { empty: '手机号码不能为空', accepts: pattern(/^1[3-9][0-9]{9}$/), wrong: '手机号码格式有误' },
  nickname: { empty: '昵称不能为空' },
  code: { empty: '验证码不能为空' },
} satisfies Record<string, FieldRule>

export function repeatOf(password: string): FieldRule {
  return {
    empty: '不能为空',
    accepts: (text) => text === withoutLastBlank(password),
    wrong: '必须与密码一致',
  }
}

/** What is wrong with a field's text. Nothing when it passes. */
export function fault({ empty, accepts, wrong }: FieldRule, typed: string): string | undefined {
  const text = withoutLastBlank(typed)
  if (text === '') return empty
  return accepts && !accepts(text) ? wrong : undefined
}

/** Checks fields in their order and tells the user of the first that fails. */
export function pass(...fields: [rule: FieldRule, text: string][]): boolean {
  for (const [rule, text] of fields) {
    const message = fault(rule, text)
    if (message) {
      showAlert(message)
      return false
    }
  }
  return true
}

/**
 * Checks a field as the user leaves it. Not when they tap a button or a link, since the alert would swallow the
 * tap and the button checks all fields itself; not when an alert takes the focus, and not when they only look at
 * another app.
 */
export function checkLeft(event: FocusEvent, rule: FieldRule, text: string): void {
  const next = event.relatedTarget
  const checkedLater = next instanceof Element && next.closest('button, a, [role=dialog]')
  if (!checkedLater && event.target !== document.activeElement) pass([rule, text])
}
