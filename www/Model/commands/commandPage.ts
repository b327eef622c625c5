import type { Viewer3D } from '../../../viewer'

/** What the commands of one page share. */
export interface CommandPage {
  /** Once it has started. Until then the commands do nothing. */
  viewer?: Viewer3D
}

export type Command = (viewer: Viewer3D) => void

/** A click on the element with a command's id runs it. A page need not have them all. */
export function bindCommands(page: CommandPage, commands: Record<string, Command>): void {
  for (const [id, run] of Object.entries(commands)) {
    document.getElementById(id)?.addEventListener('click', () => {
      // A viewer that has ended has no engine.
      if (page.viewer?.impl) run(page.viewer)
    })
  }
}
