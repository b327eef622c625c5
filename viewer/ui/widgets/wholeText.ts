/** Text that its box cuts off is told in full to a pointer that rests on it. */
export function tellWhole(box: HTMLElement): void {
  box.title = box.scrollWidth > box.clientWidth ? (box.textContent ?? '') : ''
}
