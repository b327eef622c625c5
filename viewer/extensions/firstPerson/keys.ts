/*
 * Sets which keys move the walker, with q for up and e for down, and which keys the tool claims.
 */
import { Vector3 } from '../../foundation/three'
import { KeyCode } from '../../shared/keyCodes'
import { SPEED_KEYS, STEP_KEYS, type StepKeys } from '../shared/walking/stepKeys'

export const DIRECTIONS: StepKeys = new Map([
  ...STEP_KEYS,
  [KeyCode.q, new Vector3(0, 1, 0)],
  [KeyCode.e, new Vector3(0, -1, 0)],
])

/**
 * Shift has to be listed: other keys never enter `held`, where the tool looks for it.
 */
const OTHERS = [KeyCode.SHIFT, KeyCode.CONTROL, KeyCode.ALT, KeyCode.SPACE, KeyCode.g, KeyCode.F1]

/** All that the tools below do not get. */
export const WALKING_KEYS: ReadonlySet<number> = new Set([
  ...DIRECTIONS.keys(),
  ...SPEED_KEYS.keys(),
  ...OTHERS,
])
