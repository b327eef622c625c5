/** What may stay active beside a tool that is switched on. Buttons that are not listed take no part. */
const ALLOWED_BESIDE = new Map([
  ['orbitTools', ['explodeTool']],
  ['panTool', ['explodeTool']],
  ['zoomTool', ['explodeTool']],
  ['tarvikTool', []],
  ['sectionTool', []],
  ['measureTool', []],
  ['explodeTool', []],
])
const PREFIX = 'toolbar-'
/** The section button before a kind of section has been chosen: a click only opens its fly-out. */
const UNDECIDED = '.kelv-icon-section-analysis'

/** Switches off what does not go together with the tool that is clicked. */
export function keepToolsApart(toolbar: HTMLElement, signal: AbortSignal): void {
  /** Buttons that were switched on last, by the names of their tools. */
  const active = new Map<string, HTMLElement>()

  const onClick = ({ target }: MouseEvent) => {
    if (!(target instanceof HTMLElement) || target.classList.contains('clickoff')) return
    const button = toolButton(target, toolbar)
    if (!button) return
    const tool = button.id.slice(PREFIX.length)
    const allowed = ALLOWED_BESIDE.get(tool)
    if (!allowed) return
    if (tool === 'sectionTool' && (target.matches(UNDECIDED) || target.querySelector(UNDECIDED))) return
    // This click switches it off, unless somebody else has done so already.
    if (active.delete(tool) && button.classList.contains('active')) return
    for (const [name, other] of [...active]) {
      if (!other.isConnected || !other.classList.contains('active')) active.delete(name)
      // It comes by here again, and leaves the register.
      else if (!allowed.includes(name)) other.dispatchEvent(new MouseEvent('click'))
    }
    active.set(tool, button)
  }
  toolbar.addEventListener('click', onClick, { capture: true, signal })
}

/** The outermost button around the target: one in a fly-out counts as the one that opens it. */
function toolButton(target: HTMLElement, toolbar: HTMLElement): HTMLElement | null {
  const isTool = ({ id }: Element) => id.startsWith(PREFIX)
  const innermost = [target, target.parentElement].find((one) => one && isTool(one))
  if (!innermost || innermost.id.endsWith('arrow')) return null
  let button: HTMLElement = innermost
  for (let above = button.parentElement; above && above !== toolbar; above = above.parentElement) {
    if (isTool(above)) button = above
  }
  return button
}
