/*
 * Turns clicks on a page's buttons into camera moves of the running viewer. The presets and the
 * shifted view go through `move`, which requests a transition, while the rotation sets a new
 * position once per display frame until a second click stops it. The handle of that rotation and
 * the address of the last screenshot live in the closure of `bindCameraCommands`, so they last
 * from click to click.
 */
import type { Viewer3D } from '../../../viewer'
import { bindCommands, type Command, type CommandPage } from './commandPage'

type Place = [x: number, y: number, z: number]

/** Where the camera stands to look at the origin, z up. */
const PRESETS: Record<string, Place> = {
  bn_cameraTop: [0, 0, 100],
  bn_cameraBottom: [0, 0, -100],
  bn_cameraFront: [0, -100, 0],
  bn_cameraBack: [0, 100, 0],
  bn_cameraLeft: [-100, 0, 0],
  bn_cameraRight: [100, 0, 0],
}

/** Radians for each display frame. */
const STEP = 0.05

export function bindCameraCommands(page: CommandPage): void {
  // The frame that is due next. Undefined means that nothing turns, which is how a click tells
  // starting from stopping.
  let rotation: number | undefined
  let screenshot: string | undefined

  function rotate({ navigation }: Viewer3D): void {
    // `applyAxisAngle` changes its own vector, so a copy is turned. The axis runs through the
    // origin; at 0.05 a full circle takes about 126 frames.
    const position = navigation.getPosition().clone().applyAxisAngle(navigation.getWorldUpVector(), STEP)
    navigation.setPosition(position)
  }

  function toggleRotation(viewer: Viewer3D): void {
    if (rotation !== undefined) {
      cancelAnimationFrame(rotation)
      rotation = undefined
      return
    }
    const turn = () => {
      // The viewer may have ended.
      rotation = viewer.impl ? requestAnimationFrame(turn) : undefined
      if (viewer.impl) rotate(viewer)
    }
    turn()
  }

  const presets = Object.entries(PRESETS).map(([id, place]): [string, Command] => [
    id,
    (viewer) => {
      // `set` overwrites the vector it is called on, so position, target and up need a copy each.
      const vector = () => viewer.getCamera().position.clone()
      move(viewer, vector().set(...place), vector().set(0, 0, 0), vector().set(0, 0, 1))
    },
  ])

  bindCommands(page, {
    ...Object.fromEntries(presets),
    // Without the event that `setNavigationLock` fires.
    bn_lockView: ({ navigation }) => navigation.setIsLocked(true),
    bn_unlockView: (viewer) => viewer.setNavigationLock(false),
    bn_moveCamera(viewer) {
      const { position, target, up } = viewer.getCamera()
      // The copy only lends its type, as `set` replaces all three numbers. Added to position and
      // target alike, the shift keeps the direction of view.
      const shift = position.clone().set(20, 0, 0)
      move(viewer, position.clone().add(shift), target.clone().add(shift), up)
    },
    bn_cameraPara(viewer) {
      const { worldup, up } = viewer.getCamera()
      console.log(worldup)
      console.log(up)
    },
    bn_rotateCamera: toggleRotation,
    bn_mainView: (viewer) => viewer.fitToView(true),
    bn_setViewFromFile: (viewer) => viewer.setViewFromFile(),
    bn_setViewFromViewBox: (viewer) => viewer.setViewFromViewBox([0, 0, 20, 15]),
    bn_setBkgdColor(viewer) {
      const part = () => Math.random() * 255
      viewer.setBackgroundColor(part(), part(), part(), part(), part(), part())
    },
    bn_Grapscreen(viewer) {
      viewer.getScreenShot(600, 400, (address) => {
        // The former picture is released only when a new one has come, because the browser still
        // has to load the latest address.
        if (screenshot) URL.revokeObjectURL(screenshot)
        screenshot = address
        location.href = address
      })
    },
  })
}

type Vector = ReturnType<Viewer3D['getCamera']>['position']

function move(viewer: Viewer3D, position: Vector, target: Vector, up: Vector): void {
  const { worldup } = viewer.getCamera()
  viewer.navigation.setRequestTransitionWithUp(true, position, target, viewer.getFOV(), up, worldup)
}
