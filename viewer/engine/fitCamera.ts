import { Vector4 } from '../foundation/three'
import { fitClipPlanes, pixelsPerUnit } from './clipPlanes'
import type { FrameHost } from './frame/FrameHost'

/** Fits the camera's depth to what is shown, and the lines to the scale at which they are seen. */
export function fitCamera(engine: FrameHost): void {
  const { camera } = engine
  engine.setWorldUp(camera.worldup)
  if (!engine.model) return
  const visible = engine.getVisibleBounds(true, true)
  if (visible.isEmpty()) return
  const free = camera.isPerspective ? engine.modelQueue().distanceTo(camera.position) : 0
  fitClipPlanes(camera, engine.getVisibleBounds(true), visible, engine.ground.hasReflection(), free)
  const { deviceWidth = 0, deviceHeight = 0 } = engine.renderer().settings
  // A drawing is a surface too, whose scale counts where one looks.
  const sheet = engine.model.is2d() ? new Vector4(0, 0, 1, -visible.max.z) : undefined
  const [cut = sheet] = engine.matman().getCutPlanesRaw()
  const scale = pixelsPerUnit(camera, visible, deviceHeight, cut)
  engine.matman().updatePixelScale({ pixelsPerUnit: scale, deviceWidth, deviceHeight })
  engine.matman().showDrawingsInSpace(camera.isPerspective || !engine.api.navigation.getIs2D())
}
