import { Animation } from './animation/Animation'
import { AnimationHandler } from './animation/AnimationHandler'
import { AnnotationAnimation } from './animation/AnnotationAnimation'
import { CameraAnimation } from './animation/CameraAnimation'
import { KeyFrameAnimator } from './animation/KeyFrameAnimator'
import { MeshAnimation } from './animation/MeshAnimation'
import { PolylineAnimation } from './animation/PolylineAnimation'
import { VisibilityAnimation } from './animation/VisibilityAnimation'
import { Viewer3DImpl } from './Viewer3DImpl'

/** What classic host pages find of this floor, by the path of the namespace. */
export const published = {
  'Kelvoran.Viewing.Private': {
    Animation,
    AnimationHandler,
    AnnotationAnimation,
    CameraAnimation,
    KeyFrameAnimator,
    MeshAnimation,
    PolylineAnimation,
    Viewer3DImpl,
    VisibilityAnimation,
  },
}
