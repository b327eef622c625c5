/*
 * Carries camera, pointer and state between one viewer and a channel, in both directions. Viewer
 * events are compared with what was last seen or known and sent only if they differ. Messages are
 * checked, kept in a waiting slot where a newer one replaces the older, and applied by
 * `applyWaiting` as soon as model, object tree and camera allow it. Control decides whose camera
 * counts, and `handover` brings the views together after it has changed. `channelId` has to be set
 * before `attach`, and `detach` clears what belongs to one viewer.
 */
import { Belongings } from '../../core/Belongings'
import type { Viewer3D } from '../../core/Viewer3D'
import { ViewerState, type ViewerStateRecord } from '../../core/ViewerState'
import { element } from '../../foundation/dom'
import { EventDispatcher } from '../../foundation/EventDispatcher'
import { Ray, Vector3, type Vector4 } from '../../foundation/three'
import {
  AGGREGATE_SELECTION_CHANGED_EVENT,
  CAMERA_CHANGE_EVENT,
  CUTPLANES_CHANGE_EVENT,
  EXPLODE_CHANGE_EVENT,
  HIDE_EVENT,
  ISOLATE_EVENT,
  LAYER_VISIBILITY_CHANGED_EVENT,
  MODEL_ROOT_LOADED_EVENT,
  SHOW_EVENT,
} from '../../shared/eventNames'
import type { CanvasPosition } from '../../tools/ToolInterface'
import type { MessageClient } from '../shared/MessageClient'
import type { ClientEvent, ViewMessage, WireMessage } from '../shared/messages'
import { FairShare } from './FairShare'
import { Handover } from './Handover'
import {
  numbersOf,
  readCamera,
  readPointer,
  readState,
  type SharedView,
  VIEWER_STATE_FILTER,
  writePointer,
} from './payloads'
import './liveReview.css'

const STATE_EVENTS = [
  AGGREGATE_SELECTION_CHANGED_EVENT,
  ISOLATE_EVENT,
  HIDE_EVENT,
  SHOW_EVENT,
  EXPLODE_CHANGE_EVENT,
  LAYER_VISIBILITY_CHANGED_EVENT,
  CUTPLANES_CHANGE_EVENT,
]

/** Half the width of the dot, in pixels. */
const DOT_RADIUS = 6

/**
 * Keeps a viewer in step with the others of a channel. Whoever touches the model has control: that camera moves all
 * others, until somebody else touches it. What is selected, hidden or cut follows whoever changes it. What comes too
 * early waits, and meanwhile nothing of this view is sent: it would undo the same for all.
 */
export class ViewTransceiver extends EventDispatcher {
  override survivesListeners = true
  viewer: Viewer3D | null = null
  /** Set before `attach`. */
  channelId: string | null = null
  private own: Belongings | null = null
  private viewerState: ViewerState | null = null
  private isInControl = false
  /** This view goes its own way. */
  private isApart = false
  private lastInControl: string | null = null
  /**
   * True while a received state is being applied, so that the events this fires are not taken for
   * the user's own changes.
   */
  private isRestoring = false
  private willSendState = false
  /** The camera as it was last seen, and what the others know of the rest. */
  private knownView = ''
  /**
   * The text of the state that was last sent or restored. An equal one is neither sent again nor
   * applied again.
   */
  private knownState = ''
  private waitingView: SharedView | null = null
  private waitingState: ViewerStateRecord | null = null
  private waitingPointer: Ray | null = null
  /** The first plane of a cut that was there before the review. */
  private ownCut: Vector4 | undefined
  private readonly handover = new Handover((view, mustTell) => this.settleView(view, mustTell))
  private readonly applying = new FairShare(() => this.applyWaiting())
  private readonly greeting = new FairShare(() => this.greet())
  /** Its object tree is there, or will never be. */
  private settledModel: unknown = null
  private readonly ray = new Ray()
  private readonly dot = element('div', 'collabPointer')

  constructor(readonly client: MessageClient) {
    super()
  }

  attach(viewer: Viewer3D): void {
    this.detach()
    this.viewer = viewer
    this.viewerState = new ViewerState(viewer)
    // Kept as an object, not as numbers: `detach` tells by identity whether somebody has replaced
    // the cut since.
    this.ownCut = viewer.engine.getCutPlanes()[0]
    const own = new Belongings(viewer)
    this.own = own
    const { client } = this
    const { signal } = own
    client.addEventListener('cameraChange', (event) => this.takeCamera(event), { signal })
    client.addEventListener('pointerMove', (event) => this.takePointer(event), { signal })
    client.addEventListener('viewerState', (event) => this.takeState(event), { signal })
    client.addEventListener('userListChange', (event) => this.followUsers(event), { signal })
    own.listen(CAMERA_CHANGE_EVENT, () => this.followCamera())
    // What came before there was a model has been waiting, and gets its chance here.
    own.listen(MODEL_ROOT_LOADED_EVENT, () => this.applyWaiting())
    for (const type of STATE_EVENTS) own.listen(type, () => this.followState())
  }

  detach(): void {
    this.own?.release()
    for (const waiting of [this.handover, this.applying, this.greeting]) waiting.end()
    // The engine may already be gone when the viewer was finished first.
    if (this.viewer?.engine && this.viewer.engine.getCutPlanes()[0] !== this.ownCut) this.viewer.endGivenCut()
    this.own = this.viewer = this.viewerState = null
    this.waitingView = this.waitingState = this.waitingPointer = null
    this.settledModel = this.lastInControl = null
    this.isInControl = false
    this.knownView = this.knownState = ''
    this.dot.remove()
  }

  takeControl(): void {
    this.isInControl = true
    // A settling still to come would pull the camera away from the user who has just touched it.
    this.handover.end()
    this.dot.remove()
  }

  /** False lets this view go its own way. */
  connectCamera(set: boolean): void {
    // The camera is still sent when apart, but marked, and `takeCamera` drops such views on the
    // other side.
    this.isApart = !set
  }

  // --- What this user does ------------------------------------------------------------------------------------

  updatePointer({ canvasX, canvasY }: CanvasPosition): void {
    if (!this.viewer || !this.isInControl) return
    const { engine } = this.viewer
    const ray = engine.viewportToRay(engine.clientToViewport(canvasX, canvasY), this.ray)
    // A ray, not a pixel, goes out: the other view may have another shape, where the same pixel
    // lies on something else.
    this.send('pointer', writePointer(this.client.getLocalId(), ray))
  }

  /** The event goes on for a while after a movement, and then tells nothing new. */
  private followCamera(): void {
    // A state also waits while a camera transition runs. The events of the moving camera give it
    // another try, at the pace `applying` allows.
    if (this.waitingState) this.applying.ask()
    if (!this.viewer) return
    const numbers = numbersOf(this.viewer.getCamera())
    const view = numbers.join()
    if (view === this.knownView) return
    this.knownView = view
    this.handover.moved()
    // A view received but not yet applied is newer than this camera, so the camera is kept back.
    if ((this.isInControl || this.isApart) && !this.waitingView) this.sendCamera(numbers)
  }

  private sendCamera(numbers: number[]): void {
    const id = this.client.getLocalId()
    this.send('camera', [id, this.isApart, ...numbers])
    this.handover.told()
    // Only a change of control is announced, not each step of a drag. Without a connection there
    // is no id to announce.
    if (id !== null && this.lastInControl !== id) this.passControl(id)
  }

  /** One change may fire several events. */
  private followState(): void {
    if (this.isRestoring || this.willSendState) return
    this.willSendState = true
    // Waits until the current code is through: a call that fires hide, show and isolate events
    // leads to one message with the final state.
    queueMicrotask(() => {
      this.willSendState = false
      // Checked only now, as a state may have come in since. Sending over a waiting one would undo
      // it for all.
      if (this.viewer?.engine?.model && !this.waitingState) this.sendState()
    })
  }

  private sendState(evenIfKnown = false): void {
    const state = this.stateText()
    if (state === this.knownState && !evenIfKnown) return
    this.knownState = state
    this.send('state', state)
  }

  private stateText(): string {
    return JSON.stringify(this.viewerState?.getState(VIEWER_STATE_FILTER))
  }

  private send(type: ViewMessage['type'], content: unknown): void {
    if (this.channelId) this.client.sendMessage(type, content, this.channelId)
  }

  // --- What the others do -------------------------------------------------------------------------------------

  private takeCamera({ data, channelId }: ClientEvent<ViewMessage>): void {
    const view = readCamera(data.msg, data.from)
    if (channelId !== this.channelId || !view || view.isApart || this.isApart) return
    // Must be read before control is given up below. Ids are compared as text: 'b' who hears from
    // 'a' comes last, and will tell his view if his own camera was on its way.
    if (this.isInControl) this.handover.begin((data.from ?? '') < (this.client.getLocalId() ?? ''))
    // For somebody who had no control no handover runs, and this only notes the view.
    this.handover.follow(view)
    // Handing over `data` lets listeners see the message that brought the change.
    if (data.from !== this.lastInControl) this.passControl(data.from, data)
    this.isInControl = false
    this.waitingView = view
    this.applying.ask()
  }

  private settleView(view: SharedView, mustTell: boolean): void {
    // The user may have gone his own way while the handover was waiting.
    if (this.isApart) return
    this.waitingView = view
    this.applyWaiting()
    if (!mustTell) return
    // Control comes first: it ends the handover and lets later movements be sent. The view itself
    // goes out, so the others get the one settled on, even if it could not be applied here yet.
    this.takeControl()
    this.sendCamera(numbersOf(view))
  }

  private takeState({ data, channelId }: ClientEvent<ViewMessage>): void {
    if (channelId !== this.channelId) return
    const isKnown = data.msg === this.knownState
    const state = isKnown ? null : readState(data.msg)
    // Undefined is a text that can't be used, and an earlier state goes on waiting. Null means the
    // sender shows what is known here already, which also drops an earlier one.
    if (state === undefined) return
    this.waitingState = state
    this.applying.ask()
  }

  private takePointer({ data, channelId }: ClientEvent<ViewMessage>): void {
    const ray = readPointer(data.msg, data.from)
    if (channelId !== this.channelId || !ray) return
    this.waitingPointer = ray
    this.applying.ask()
  }

  private showPointer(ray: Ray): void {
    if (!this.viewer || this.isInControl || this.isApart) return
    const { container, engine } = this.viewer
    const camera = this.viewer.getCamera()
    // Any point of the ray would do while both cameras agree; the projection gives coordinates
    // from -1 to 1, which the engine turns into pixels.
    const point = ray.at(camera.near, new Vector3()).project(camera)
    const { x, y } = engine.viewportToClient(point.x, point.y)
    // Moves the corner so that the centre lies on the point: for x = 100 the dot starts at 94.
    this.dot.style.transform = `translate(${x - DOT_RADIUS}px, ${y - DOT_RADIUS}px)`
    if (!this.dot.isConnected) container.append(this.dot)
  }

  /** Somebody always has control, so that whoever comes later sees what all see. */
  private followUsers({ data, channelId }: ClientEvent<WireMessage>): void {
    const users = this.client.getChannelInfo(this.channelId ?? '')?.users ?? []
    if (data.type === 'left') {
      const ownId = this.client.getLocalId() ?? ''
      // All who stay see the same list, so they agree without a message: with 'b' and 'c' left,
      // 'b' has the lowest id and takes control.
      if (data.user === this.lastInControl && users.every(({ id }) => id >= ownId)) this.takeControl()
      return
    }
    if (channelId !== this.channelId) return
    // Alone in the channel, so there is nobody to take a view from.
    if (data.type === 'joinok' && users.length === 1) this.takeControl()
    // Many may join at once; `greeting` answers them together.
    if (data.type === 'joined') this.greeting.ask()
  }

  private greet(): void {
    this.applyWaiting()
    // While something still waits, this view isn't what the others see, and must not be shown to a
    // newcomer as such.
    const isSettled = this.viewer?.engine?.model && !this.waitingState && !this.waitingView
    if (!this.isInControl || !this.viewer || !isSettled) return
    this.sendCamera(numbersOf(this.viewer.getCamera()))
    // Sent even if unchanged: the others know this state, but the newcomer doesn't.
    this.sendState(true)
  }

  /** The event carries the message that brought the change, if one did. */
  private passControl(id: string | null, message: object = {}): void {
    this.lastInControl = id
    // Writes into the message itself, so `lastInControl` stands next to its other fields.
    const data = Object.assign(message, { lastInControl: id })
    this.fireEvent({ type: 'controlChange', channelId: this.channelId, data })
  }

  private applyWaiting(): void {
    const { viewer, waitingView: view, waitingState: state, waitingPointer: pointer } = this
    const model = viewer?.engine?.model
    // Without a model nothing is taken out of the waiting slots.
    if (!viewer || !model) return
    if (view) {
      // Emptied before the camera moves, because a filled slot keeps `followCamera` from sending.
      this.waitingView = null
      // A transition still running would go on moving the camera away from the view set here.
      viewer.toolController.endTransition()
      viewer.navigation.setView(view.position, view.target)
      viewer.navigation.setCameraUpVector(view.up)
    }
    if (pointer) this.showPointer(pointer)
    // Dropped even if it wasn't shown: a pointer is only of use at its moment.
    this.waitingPointer = null
    if (!state) return
    if (this.settledModel === model) {
      // During a transition the state stays in its slot, and `followCamera` asks again.
      if (!viewer.navigation.getTransitionActive()) this.restore(state)
      return
    }
    // Without the tree, what is hidden would come late and look like a change of this user's.
    const signal = this.own?.signal
    const settle = () => {
      // Several calls may have asked for the same tree. The first answer settles the model and the
      // others stop here, as does one that comes after `detach`.
      if (signal?.aborted || this.settledModel === model) return
      this.settledModel = model
      this.applyWaiting()
    }
    // Given for success and failure alike: a model without a tree must not hold back the state for
    // good.
    model.getObjectTree(settle, settle)
  }

  private restore(state: ViewerStateRecord): void {
    // Cleared first, so a state that makes the restoring throw is not tried again and again.
    this.waitingState = null
    this.isRestoring = true
    try {
      this.viewerState?.restoreState(state)
    } finally {
      this.isRestoring = false
      // Reads back what the viewer made of the state, not the text received. Of 5000 cut planes it
      // may keep fewer, and compared with the original text that would look like a change to send.
      this.knownState = this.stateText()
    }
  }
}
