/*
 * Gathers extensions, tools and helpers in one record, keyed by the dotted path under which a page
 * looks for them. It builds the record and attaches it to nothing itself. Most entries use the
 * shorthand form, so renaming an import here would also rename what pages see. ViewTransceiver and
 * InteractionInterceptor stand under two paths as the same objects, and a change made through one
 * shows in the other. The Section entry is `hatchTint` itself, to which loading this module adds
 * two classes, so whoever else imports the tint sees them too.
 */
import { AnimationExtension } from './animation/AnimationExtension'
import { FirstPersonExtension } from './firstPerson/FirstPersonExtension'
import { FirstPersonTool } from './firstPerson/FirstPersonTool'
import { Collaboration } from './live-review/Collaboration'
import { CollabPromptBox } from './live-review/CollabPromptBox'
import { DockingCollabPanel } from './live-review/DockingCollabPanel'
import { InteractionInterceptor } from './live-review/InteractionInterceptor'
import { LiveReviewClient } from './live-review/LiveReviewClient'
import { ViewTransceiver } from './live-review/ViewTransceiver'
import { CAMModelStructurePanel } from './machining/CAMModelStructurePanel'
import { MireloExtension } from './machining/MireloExtension'
import { MeasureExtension } from './measure/MeasureExtension'
import { MeasurePanel } from './measure/MeasurePanel'
import { MeasureTool } from './measure/MeasureTool'
import { Snapper } from './measure/Snapper'
import { NavToolsExtension } from './navTools/NavToolsExtension'
import { BrakkaOrbitExtension } from './orbitRing/BrakkaOrbitExtension'
import { BrakkaOrbitTool } from './orbitRing/BrakkaOrbitTool'
import { html } from './orbitRing/html'
import { RemoteControl } from './remote/RemoteControl'
import { ContourSet } from './section/caps/ContourSet'
import { Edge } from './section/caps/Edge'
import { hatchTint } from './section/caps/hatchTint'
import {
  convertToPlaneCoords,
  intersectBoxPlane,
  intersectMeshPlane,
  intersectTrianglePlane,
  makePlaneBasis,
} from './section/caps/intersector'
import { TriangulatedSurface } from './section/caps/TriangulatedSurface'
import { SectionExtension } from './section/SectionExtension'
import { SectionTool } from './section/SectionTool'
import { GamepadModule } from './shared/gamepad/GamepadModule'
import { MessageClient } from './shared/MessageClient'
import { P2PClient } from './shared/P2PClient'
import { config, setUserName } from './shared/userName'
import { GalleryPanel } from './simulation/GalleryPanel'
import { SimModelStructurePanel } from './simulation/SimModelStructurePanel'
import { SimSetupPanel } from './simulation/SimSetupPanel'
import { Simulation } from './simulation/Simulation'
import { latestDef, SimulationDef } from './simulation/SimulationDef'
import { Oculus } from './vr/Oculus'
import { StereoRenderContext } from './vr/StereoRenderContext'
import { VRExtension } from './vr/VRExtension'
import { VRTool } from './vr/VRTool'
import { WarpShader } from './vr/WarpShader'
import { TarvikExtension } from './walkTo/TarvikExtension'
import { TarvikTool } from './walkTo/TarvikTool'

/** What classic host pages find of this floor, by the path of the namespace. */
export const published = {
  'Kelvoran.Viewing.Extensions': { GamepadModule, RemoteControl },
  'Kelvoran.Viewing.Extensions.Collaboration': {
    Collaboration,
    ViewTransceiver,
    InteractionInterceptor,
    DockingCollabPanel,
    CollabPromptBox,
  },
  'Kelvoran.Viewing.Extensions.FirstPerson': { FirstPersonExtension, FirstPersonTool },
  'Kelvoran.Viewing.Extensions.Measure': { MeasureExtension, MeasurePanel, MeasureTool, Snapper },
  'Kelvoran.Viewing.Extensions.Mirelo': { MireloExtension, CAMModelStructurePanel },
  'Kelvoran.Viewing.Extensions.BrakkaOrbit': { BrakkaOrbitExtension, BrakkaOrbitTool, html },
  'Kelvoran.Viewing.Extensions.DefaultTools': { NavToolsExtension },
  // The very record of the tint, which a page may change.
  'Kelvoran.Viewing.Extensions.Section': Object.assign(hatchTint, { SectionExtension, SectionTool }),
  'Kelvoran.Viewing.Extensions.Tarvik': { TarvikExtension, TarvikTool },
  'Kelvoran.Viewing.Extensions.Vendrix': { AnimationExtension },
  'Kelvoran.Viewing.Extensions.Oculus': { Oculus, StereoRenderContext },
  'Kelvoran.Viewing.Extensions.VR': { VRExtension, VRTool },
  // Globals. Classic pages call the second one before they use the first.
  WarpShader,
  // Does nothing, because the WarpShader above is an ordinary import and is ready as soon as this
  // record exists. The key still has to stay: a page that calls it first would stop with a
  // TypeError if it were gone, and would never come to use WarpShader. It may be called any number
  // of times, before or after that use, and it ignores its arguments and returns undefined.
  init_WarpShader: () => {},
  'Kelvoran.Viewing.Extensions.VendrixSim': {
    Simulation,
    SimulationDef,
    GalleryPanel,
    SimModelStructurePanel,
    SimSetupPanel,
    $getObjectTree: latestDef,
  },
  'Kelvoran.Viewing.Private': {
    config,
    setUserName,
    MessageClient,
    P2PClient,
    ViewTransceiver,
    InteractionInterceptor,
    LiveReviewClient,
    Intersector: {
      convertToPlaneCoords,
      intersectBoxPlane,
      intersectMeshPlane,
      intersectTrianglePlane,
      makePlaneBasis,
    },
    Triangulator: { ContourSet, Edge, TriangulatedSurface },
  },
}
