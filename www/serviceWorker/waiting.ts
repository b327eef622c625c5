/** Small files wait for the line more than they fill it. The user is at work meanwhile, and needs it too. */
const AT_ONCE = 3

export const pause = (milliseconds: number) =>
  new Promise<undefined>((resolve) => setTimeout(resolve, milliseconds))

export async function inTurn(paths: string[], work: (path: string) => Promise<void>): Promise<void> {
  const rest = paths.values()
  const workOff = async () => {
    for (const path of rest) await work(path)
  }
  await Promise.all(Array.from({ length: AT_ONCE }, workOff))
}
