/** For "touchstart": clicks the touched element at once, without the delay that a browser adds. */
export function touchStartToClick(event: TouchEvent): void {
  // Otherwise the browser's own click would follow.
  event.preventDefault()
  const { clientX, clientY } = event.changedTouches[0]
  const place = { clientX, clientY, bubbles: true, cancelable: true, view: window }
  event.target?.dispatchEvent(new MouseEvent('click', place))
}
