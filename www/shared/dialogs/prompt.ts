import 'vant/es/cell/index.css'
import 'vant/es/field/index.css'
import './prompt.css'
import { Field } from 'vant'
import { h, ref, type VNode } from 'vue'
import { openDialog, type Question } from './dialogs'

/** Asks for a text. Answers undefined when the user chose the left button. */
export async function showPrompt({
  message,
  hint,
  ...rest
}: Omit<Question, 'no' | 'yes'> & { hint?: string }): Promise<string | undefined> {
  const text = ref('')
  // A moment later, since the dialog takes the focus for itself first.
  const startTyping = ({ el }: VNode) => setTimeout(() => el?.querySelector('input')?.focus())
  const field = () =>
    h(Field, {
      modelValue: text.value,
      'onUpdate:modelValue': (value: string) => {
        text.value = value
      },
      placeholder: hint,
      label: message,
      labelAlign: 'top',
      class: 'prompt',
      onVnodeMounted: startTyping,
    })
  const agreed = await openDialog({
    ...rest,
    message: field,
    showCancelButton: true,
    cancelButtonText: '取消',
    confirmButtonText: '确定',
  })
  return agreed ? text.value : undefined
}
