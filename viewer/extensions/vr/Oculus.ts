/*
 * Switches the viewer to a stereo view that follows the head, and back. Loading looks for a
 * display and a sensor of the same device, and adds the button if it finds them; toggleOculus
 * works without them too, with warped pictures and poses from HeadBridge. What lasts only as long
 * as the stereo view belongs to the session, the rest to the extension. The session also ends when
 * the other VR tool becomes active or a drawing is loaded.
 */
import { Belongings } from '../../core/Belongings'
import { Extension } from '../../core/Extension'
import { stderr } from '../../foundation/stderr'
import { MODEL_ROOT_LOADED_EVENT, TOOL_CHANGE_EVENT } from '../../shared/eventNames'
import { addToolButton } from '../../ui/gui/toolButton'
import { enterStereo } from './enterStereo'
import { HeadBridge } from './HeadBridge'
import { HeadPose } from './HeadPose'
import { HeadTrackingTool } from './HeadTrackingTool'
import { type HeadsetDisplay, type Headsets, listHeadsets, type PositionSensor, readSensor } from './headsets'
import { VR } from './VRTool'

/** Shows a building in a headset on a computer. There is a button for it where the browser offers a headset. */
export class Oculus extends Extension {
  /**
   * Made at the first start and kept for later sessions, along with the source of poses chosen
   * then.
   */
  headTracker: HeadTrackingTool | null = null
  private headset: { display: HeadsetDisplay; sensor: PositionSensor } | null = null
  /** As long as the building is shown so. */
  private session: Belongings | null = null
  /**
   * Does nothing until the button hands over its own.
   */
  private showState = () => {}

  override load(): boolean {
    const { signal } = this.own
    void listHeadsets()?.then((found) => {
      // The answer may come after the extension has been unloaded.
      if (!signal.aborted) this.choose(found)
    })
    return true
  }

  override unload(): boolean {
    this.toggleOculus(false)
    return super.unload()
  }

  toggleOculus(isOn: boolean): void {
    if (isOn && !this.session) this.begin()
    else if (!isOn) this.end()
    // Also needed when the start failed, so that the button goes back to off.
    this.showState()
  }

  private choose({ displays: [display], sensors }: Headsets): void {
    if (!display) return
    const sensor = sensors.find(({ hardwareUnitId }) => hardwareUnitId === display.hardwareUnitId)
    if (!sensor) {
      stderr("Didn't find a HMD and sensor!")
      return
    }
    this.headset = { display, sensor }
    this.own.add(
      addToolButton(this.viewer, {
        id: 'toolbar-oculusTool',
        tip: 'Oculus VR Mode',
        icon: 'kelv-icon-headset',
        isFor3D: true,
        switches: {
          isOn: () => this.session !== null,
          turn: (on) => this.toggleOculus(on),
          follow: (show) => {
            this.showState = show
          },
        },
      }),
    )
  }

  private begin(): void {
    const { headset, viewer } = this
    // A viewer has one such view, and the tool would go on turning it.
    if (viewer.getActiveNavigationTool() === VR) viewer.setActiveNavigationTool()
    const stereo = enterStereo(viewer, { useWarp: !headset, display: headset?.display })
    // Without a stereo view there is no session, so the next call may try again.
    if (!stereo) return
    const session = new Belongings(viewer)
    this.session = session
    session.add(() => stereo.end())
    this.headTracker ??= new HeadTrackingTool(viewer, this.findHead())
    session.tool(this.headTracker)
    viewer.toolController.activateTool(this.headTracker.getName())
    session.listen(TOOL_CHANGE_EVENT, ({ toolName, active }) => {
      if (active && toolName === VR) this.toggleOculus(false)
    })
    session.listen(MODEL_ROOT_LOADED_EVENT, () => {
      if (viewer.navigation.getIs2D()) this.toggleOculus(false)
    })
  }

  private end(): void {
    this.session?.release()
    this.session = null
  }

  private findHead(): { read(): HeadPose | null } {
    const { headset, own } = this
    if (!headset) {
      const bridge = new HeadBridge()
      // Tied to the extension, not to the session: the tracker keeps this bridge, and a closed
      // socket would give the next session no poses.
      own.add(() => bridge.close())
      return bridge
    }
    const pose = new HeadPose()
    return {
      read() {
        // Overwrites the same pose each time, which works because the tool copies what it has
        // seen.
        readSensor(headset.sensor, pose)
        return pose
      },
    }
  }
}
