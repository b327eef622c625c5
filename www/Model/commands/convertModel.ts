import { endAfter } from '../../shared/runtime/endAfter'

/** Milliseconds that the server may take for a large model. */
const TIME_LIMIT = 6_000_000

/** A click on "bn_handleModel" has the server convert the model; the element "status" tells how it went. */
export function bindModelConversion(): void {
  const find = (id: string) => document.getElementById(id)
  const button = find('bn_handleModel')
  const tell = (text: string) => {
    const status = find('status')
    if (status) status.textContent = text
  }
  button?.addEventListener('click', async () => {
    button.setAttribute('disabled', 'true')
    try {
      tell(await convert())
      const code = find('code')
      if (code) code.style.display = 'block'
    } catch {
      tell('模型转换失败或超时，请重试！')
    }
    button.removeAttribute('disabled')
  })
}

async function convert(): Promise<string> {
  const response = await fetch('/TranslateModel', { method: 'POST', signal: endAfter(TIME_LIMIT) })
  if (!response.ok) throw new Error(response.statusText)
  return response.text()
}
