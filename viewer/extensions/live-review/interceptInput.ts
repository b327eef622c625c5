import type { Viewer3D } from '../../core/Viewer3D'
import { InteractionInterceptor } from './InteractionInterceptor'
import type { ViewTransceiver } from './ViewTransceiver'

/** Tells the transceiver of the user's input, as soon as no drag holds the tools. The answer ends it. */
export function interceptInput({ toolController }: Viewer3D, transceiver: ViewTransceiver): () => void {
  const interceptor = new InteractionInterceptor(transceiver)
  toolController.registerTool(interceptor)
  let frame = 0
  const activate = () => {
    if (!toolController.activateTool(interceptor.getName())) frame = requestAnimationFrame(activate)
  }
  activate()
  return () => {
    cancelAnimationFrame(frame)
    toolController.deregisterTool(interceptor)
  }
}
