/*
 * Describes a frame as a list of steps that say what they read and write, and leaves it to `Steps`
 * to draw those that are old. A new background makes ground, model and objects old, these write
 * `scene`, and the screen is composed from that at the end. The order matters: what a step writes
 * reaches later steps in the same frame, but earlier ones only in the next.
 */
import { VISIBILITY_CHANGE_EVENT } from '../../shared/eventNames'
import { fitCamera } from '../fitCamera'
import type { FrameHost } from './FrameHost'
import type { Picture } from './Picture'
import type { Refinement } from './Refinement'
import type { Rehearsal } from './Rehearsal'
import type { Step, Turn } from './Steps'

/** A finger that rests may move on at any moment: until then nothing that takes several frames goes on. */
const mayGoOn = ({ changed, isHeld }: Turn) => changed.size > 0 || !isHeld

/**
 * All that a frame can draw, in this order. A step is drawn when something that it reads has changed since. The last one
 * goes on with the list in `render/screenSteps.ts`.
 */
export function pictureSteps(
  engine: FrameHost,
  picture: Picture,
  refinement: Refinement,
  rehearsal: Rehearsal,
): readonly Step[] {
  const { changes } = engine
  return [
    {
      name: 'followers of the parts',
      reads: ['visibility'],
      draw: () => engine.api.fireEvent({ type: VISIBILITY_CHANGE_EVENT }),
    },
    {
      name: 'camera',
      reads: ['canvas', 'view', 'parts', 'looks', 'arrivals'],
      draw: () => fitCamera(engine),
    },
    {
      name: 'shadow',
      reads: ['parts', 'ground'],
      writes: 'shadow',
      // While a shadow is being cast `Steps` reports no changes to it and keeps them as new.
      // Without this, parts that move in every frame would start it over each time and it would
      // never be done.
      endsFirst: () => engine.ground.isCasting(),
      isWanted: () => engine.ground.castsShadow(),
      draw: (turn) => engine.ground.castShadow(turn),
    },
    {
      name: 'background',
      reads: ['canvas', 'view', 'parts', 'looks', 'details'],
      writes: 'background',
      isDue: (turn) => picture.mayBegin(turn),
      draw: (turn) => picture.begin(turn, true),
    },
    {
      name: 'followers of the view',
      reads: ['view', 'held'],
      draw: () => engine.api.fireEvent(engine.cameraChangedEvent),
    },
    {
      name: 'shadow on the ground',
      reads: ['background', 'shadow'],
      writes: 'scene',
      isWanted: () => engine.ground.showsShadow(),
      draw({ drawn, isOld }) {
        // The shadow goes under the model, so it can only be drawn right after the background.
        if (drawn.has('background')) return engine.ground.showShadow(isOld('shadow'))
        // What is there already would lie below it.
        changes.count('details')
        // Leaves `scene` uncounted, so the screen isn't composed for this. The count above makes
        // the background old, and in the next frame the branch above draws the shadow.
        return 'same'
      },
    },
    {
      name: 'reflection',
      reads: ['background'],
      writes: 'scene',
      isWanted: () => engine.ground.showsReflection(),
      draw: (turn) => engine.ground.reflect(turn),
    },
    {
      name: 'model',
      reads: ['background', 'arrivals'],
      writes: 'scene',
      isDue: mayGoOn,
      draw: (turn) => picture.drawModels(turn),
    },
    {
      name: 'objects after the model',
      reads: ['background', 'arrivals', 'overlays'],
      writes: 'scene',
      draw: () => picture.drawObjectsAfter(),
    },
    {
      name: 'overlays',
      reads: ['canvas', 'view', 'parts', 'arrivals', 'overlays'],
      writes: 'overModel',
      // Over a whole picture overlays may go on even while a finger rests.
      isDue: (turn) => picture.isWhole || mayGoOn(turn),
      draw: () => picture.drawOverlays(),
    },
    {
      name: 'effects',
      reads: ['scene'],
      atLeisure: true,
      isWanted: () => !rehearsal.hasEffects,
      // Asked only when an earlier step was drawn in this frame, so `putOff` isn't called in idle
      // frames, nor while the picture is unseen.
      isOverdue: () => !picture.isUnseen && rehearsal.putOff(),
      // `waiting` keeps the step old, and it is tried again in a later frame.
      draw: () => (rehearsal.tryEffects() ? 'same' : 'waiting'),
    },
    {
      name: 'rehearsal',
      reads: ['programs'],
      atLeisure: true,
      draw: () => rehearsal.drawNext(),
    },
    {
      name: 'refining',
      reads: ['scene'],
      writes: 'mean',
      atLeisure: true,
      draw: (turn) => refinement.goOn(turn),
    },
    {
      name: 'screen',
      reads: ['scene', 'overModel', 'mean', 'highlight', 'rest'],
      // An unseen picture leaves this step old, so it is composed as soon as it may be seen.
      isDue: () => !picture.isUnseen,
      draw: ({ moved }) =>
        engine.renderer().composeFinalFrame(engine.skipAOWhenMoving && (moved || !picture.isWhole)),
    },
  ]
}
