/** Host pages give a toolbar of their own this class. It comes back with the signal. */
export function hidePageToolbar(signal: AbortSignal): void {
  const toolbar = document.querySelector<HTMLElement>('.toolbar-menu')
  if (!toolbar) return
  const { display } = toolbar.style
  toolbar.style.display = 'none'
  signal.addEventListener('abort', () => Object.assign(toolbar.style, { display }), { once: true })
}
