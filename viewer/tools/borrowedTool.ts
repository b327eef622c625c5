import type { ToolViewer } from './host'

type Lender = Pick<ToolViewer, 'getActiveNavigationTool' | 'setActiveNavigationTool'>

/** What keys or fingers have borrowed, and the tool that the user has chosen. */
const loans = new WeakMap<Lender, { tool: string; chosen: string }>()

/** The tool moves the camera until it is given back, or until somebody else borrows one. False when none can change now. */
export function borrowTool(viewer: Lender, tool: string): boolean {
  const active = viewer.getActiveNavigationTool()
  const loan = loans.get(viewer)
  const chosen = loan?.tool === active ? loan.chosen : active
  if (!viewer.setActiveNavigationTool(tool)) return false
  loans.set(viewer, { tool, chosen })
  return true
}

/** What was chosen before comes back, unless another one has taken over meanwhile. False when none can change now. */
export function giveToolBack(viewer: Lender, tool: string): boolean {
  const loan = loans.get(viewer)
  if (loan?.tool !== tool) return true
  const isActive = viewer.getActiveNavigationTool() === tool
  if (isActive && !viewer.setActiveNavigationTool(loan.chosen)) return false
  loans.delete(viewer)
  return true
}
