import './signInForm.css'

/** Milliseconds in which a pane appears. */
const FADE = 600

/** Labels lie in their empty fields and make way for text; tabs switch between the panes. */
export function bindSignInForm(): void {
  for (const field of document.querySelectorAll<HTMLInputElement>('.form input, .form textarea')) {
    const label = field.previousElementSibling
    const show = () => {
      const hasText = field.value !== ''
      label?.classList.toggle('active', hasText)
      label?.classList.toggle('highlight', hasText && field === document.activeElement)
    }
    // Text may also be pasted, or stand there from the start.
    for (const type of ['input', 'focus', 'blur']) field.addEventListener(type, show)
    show()
  }
  for (const link of document.querySelectorAll<HTMLAnchorElement>('.tab a')) {
    link.addEventListener('click', (event) => {
      event.preventDefault()
      const tab = link.parentElement
      for (const other of tab?.parentElement?.children ?? []) other.classList.toggle('active', other === tab)
      showPane(link.hash.slice(1))
    })
  }
}

function showPane(id: string): void {
  for (const pane of document.querySelectorAll<HTMLElement>('.tab-content > *')) {
    const isChosen = pane.id === id
    pane.style.display = isChosen ? 'block' : 'none'
    if (isChosen) pane.animate({ opacity: [0, 1] }, FADE)
  }
}
