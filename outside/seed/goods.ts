/*
 * Adds stacks of building material to a scene, each built from plain boxes in metres. Small
 * irregularities come from remainders of the loop counters instead of random numbers, so the same
 * call gives the same boxes every time.
 */
import type { Scene } from './Scene'
import { BLUE, RED, STEEL, TIMBER } from './siteParts'

export function steelBars(scene: Scene, x: number, y: number): void {
  for (const rest of [1, 5]) scene.box([x + rest, y, 0], [0.15, 2, 0.2], TIMBER)
  // Twelve bars to a bundle, four side by side in three layers, resting on the timbers, whose tops
  // are at 0.2. A bundle is 0.34 wide, so a step of 0.5 leaves a gap.
  for (let bundle = 0; bundle < 4; bundle++) {
    for (let i = 0; i < 12; i++) {
      const at = y + bundle * 0.5 + (i % 4) * 0.09
      // The remainder runs through 0 to 4, so lengths vary from 7 to 7.24 and the ends look
      // uneven.
      const length = 7 + ((i * 7) % 5) * 0.06
      scene.box([x, at, 0.2 + Math.floor(i / 4) * 0.09], [length, 0.07, 0.07], STEEL)
    }
    scene.box([x + 2.5, y + bundle * 0.5 - 0.02, 0.2], [0.06, 0.4, 0.3], RED)
  }
}

export function bricks(scene: Scene, x: number, y: number, rows: number): void {
  scene.box([x, y, 0], [1.3, 1.1, 0.14], TIMBER)
  for (let row = 0; row < rows; row++) {
    for (let i = 0; i < 15; i++) {
      const [u, v] = [i % 5, Math.floor(i / 5)]
      // Brightness varies between 0.85 and 1.1; the row is part of it so that bricks above each
      // other differ.
      const tone = 0.85 + ((i * 7 + row * 5) % 6) * 0.05
      scene.box(
        [x + u * 0.26, y + v * 0.37, 0.14 + row * 0.13],
        [0.25, 0.35, 0.12],
        [0.66 * tone, 0.34 * tone, 0.25 * tone],
      )
    }
  }
}

export function cement(scene: Scene, x: number, y: number, rows: number): void {
  scene.box([x, y, 0], [1.5, 1.3, 0.14], TIMBER)
  for (let row = 0; row < rows; row++) {
    for (let i = 0; i < 6; i++) {
      const [u, v] = [i % 2, Math.floor(i / 2)]
      // Shifts a sack by up to 0.08, differently in each row.
      const lean = ((i + row * 3) % 5) * 0.02
      scene.box([x + u * 0.75 + lean, y + v * 0.43, 0.14 + row * 0.15], [0.7, 0.41, 0.14], [0.78, 0.74, 0.64])
      // The label begins 0.004 in front of the sack; flush with it, the two faces would compete
      // for the same pixels.
      scene.box([x + u * 0.75 + lean + 0.2, y + v * 0.43 - 0.004, 0.17 + row * 0.15], [0.3, 0.01, 0.08], BLUE)
    }
  }
}

/** A floor before its concrete comes: boards below, two layers of bars above. */
export function reinforcement(scene: Scene): void {
  // Boards are 0.02 narrower than their spacing, which leaves visible joints, and their tops lie
  // at height 0.
  for (let x = -8; x < 8; x += 1.22) {
    for (let y = 0; y < 16; y += 2.44) scene.box([x, y, -0.03], [1.2, 2.42, 0.03], [0.74, 0.58, 0.38])
  }
  for (const up of [0.04, 0.16]) {
    for (let i = 0; i < 80; i++) {
      scene.box([-8 + i * 0.2, 0, up], [0.022, 16, 0.022], STEEL)
      // Raised by one bar thickness, so that the crossing bars lie on the first ones instead of
      // running through them.
      scene.box([-8, i * 0.2, up + 0.022], [16, 0.022, 0.022], STEEL)
    }
  }
}
