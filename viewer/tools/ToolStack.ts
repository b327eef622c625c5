import type { ToolViewer } from './host'
import type { InputOperation, Tool } from './ToolInterface'

/** Who measures still picks while another tool moves the camera. */
export const MEASURE = 'measure'
export const SNAPPER = 'snapper'
/** Sees every input first. */
export const INTERCEPT = 'intercept'

/** Tools that stay above those that come later. */
const LEVELS: Record<string, number> = { [MEASURE]: 1, [SNAPPER]: 1, [INTERCEPT]: 2 }
const levelOf = (name: string) => LEVELS[name] ?? 0

interface Entry {
  tool: Tool
  name: string
}

/** The active tools. A tool may stand here more than once, each time under the name it was activated by. */
export class ToolStack {
  /** From the bottom up. */
  private readonly entries: Entry[] = []

  get top(): Entry | undefined {
    return this.entries.at(-1)
  }

  has(name: string): boolean {
    return this.entries.some((entry) => entry.name === name)
  }

  push(tool: Tool, name: string, viewer: ToolViewer): void {
    const below = this.entries.filter((entry) => levelOf(entry.name) <= levelOf(name)).length
    tool.activeName = name
    this.entries.splice(below, 0, { tool, name })
    tool.activate(name, viewer)
  }

  /** Takes the topmost entry of that name off, and answers its tool. */
  remove(name: string): Tool | undefined {
    const entry = this.entries.filter((entry) => entry.name === name).at(-1)
    if (entry) this.takeOff(entry)
    return entry?.tool
  }

  /** Takes all entries of a tool off. */
  removeTool(tool: Tool): void {
    for (const entry of this.entries.filter((entry) => entry.tool === tool).reverse()) this.takeOff(entry)
  }

  private takeOff(entry: Entry): void {
    this.entries.splice(this.entries.indexOf(entry), 1)
    entry.tool.deactivate(entry.name)
  }

  clear(): void {
    this.entries.length = 0
  }

  /** From the top down. */
  forEach(act: (tool: Tool) => void): void {
    this.some((tool) => {
      act(tool)
      return false
    })
  }

  /** From the top down, until one answers true. Tools that are pushed meanwhile are not asked. */
  some(ask: (tool: Tool) => boolean): boolean {
    for (let i = this.entries.length - 1; i >= 0; i--) {
      const entry = this.entries[i]
      if (entry && ask(entry.tool)) return true
    }
    return false
  }
}

/** Whether the tool has that operation and took the input. */
export function offer<Name extends InputOperation>(
  tool: Tool | undefined,
  operation: Name,
  given: Parameters<Required<Tool>[Name]>,
): boolean {
  const handle = tool?.[operation] as ((...given: unknown[]) => boolean) | undefined
  return Boolean(handle?.apply(tool, given))
}
