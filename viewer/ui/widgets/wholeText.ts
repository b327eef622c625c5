/** Text that its box cuts off is told in full to a pointer that rests on it. */
export function tellWhole({ target, currentTarget }: Event): void {
  for (let box = target as HTMLElement; box !== currentTarget; box = box.parentElement as HTMLElement) {
    if (getComputedStyle(box).textOverflow !== 'ellipsis') continue
    box.title = box.scrollWidth > box.clientWidth ? (box.textContent ?? '') : ''
    return
  }
}
