import { trusted } from '../foundation/trusted'

/** The first node of markup that our own code has written. Texts of users, servers and files never come here. */
export function stringToDOM(markup: string): ChildNode | null {
  const holder = document.createElement('div')
  holder.innerHTML = trusted().createHTML(markup)
  return holder.firstChild
}
