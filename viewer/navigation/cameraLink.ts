import type { EventDispatcher, EventOf } from '../foundation/EventDispatcher'
import { Vector3 } from '../foundation/three'
import { CAMERA_CHANGE_EVENT } from '../shared/eventNames'
import { Gyrel } from './Gyrel'
import type { Navigation } from './Navigation'
import type { UnifiedCamera } from './UnifiedCamera'

/** What the camera engine needs of the viewer. */
export interface CameraLinkHost {
  /** The viewer's camera, which is drawn. */
  camera: UnifiedCamera
  canvas: HTMLElement | null
  navigation: Navigation
  /** Fires "cameraChanged" in every frame that moved. */
  events: Pick<EventDispatcher, 'addEventListener' | 'removeEventListener'>
  /** The next frame draws the moved camera. */
  syncCamera(worldUpChanged: boolean): void
  showPivot(state: boolean): void
}

/**
 * Makes the camera engine and keeps its camera and the viewer's together. What the engine moves goes to the
 * viewer's camera at once, through `Navigation`, which may refuse a part; whatever the viewer's camera shows then
 * comes back with the frame's "cameraChanged". Listeners of that event never move the camera.
 */
export function linkCameras(host: CameraLinkHost): { gyrel: Gyrel; release(): void } {
  const { camera, navigation, events } = host
  camera.pivot ??= new Vector3()
  const own = camera.clone()
  own.pivot = camera.pivot.clone()

  const gyrel = new Gyrel(own, navigation)
  gyrel.canvas = host.canvas
  gyrel.cameraChangedCallback = (worldUpChanged) => {
    if (own.isPerspective && !camera.isPerspective) navigation.toPerspective()
    if (!own.isPerspective && camera.isPerspective) navigation.toOrthographic()
    navigation.restoreVerticalFov(own.fov)
    navigation.setView(own.position, own.target)
    navigation.setPivotPoint(own.pivot ?? own.target)
    navigation.setCameraUpVector(own.up)
    if (worldUpChanged) navigation.setWorldUpVector(own.worldup)
    host.syncCamera(worldUpChanged)
  }
  gyrel.pivotDisplayCallback = (state) => host.showPivot(state)

  const follow = (event: EventOf<typeof CAMERA_CHANGE_EVENT>) => gyrel.sync(event.camera)
  events.addEventListener(CAMERA_CHANGE_EVENT, follow)
  gyrel.sync(camera)
  return {
    gyrel,
    release() {
      events.removeEventListener(CAMERA_CHANGE_EVENT, follow)
      gyrel.dtor()
    },
  }
}
