/** The name under which this viewer's user is listed in live reviews. */
export const config = { userName: '' }

export function setUserName(name: string): void {
  config.userName = name
}
