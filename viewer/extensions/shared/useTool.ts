import type { Viewer3D } from '../../core/Viewer3D'
import type { Tool } from '../../tools/ToolInterface'

/** Registers a tool, and activates it as soon as no drag holds the others. The answer takes it out again. */
export function useTool({ toolController }: Viewer3D, tool: Tool): () => void {
  toolController.registerTool(tool)
  let frame = 0
  const activate = () => {
    if (!toolController.activateTool(tool.getName())) frame = requestAnimationFrame(activate)
  }
  activate()
  return () => {
    cancelAnimationFrame(frame)
    toolController.deregisterTool(tool)
  }
}
