/** The tint of the surfaces that close a cut. A host page may change it. */
export const hatchTint = { tintColor: { r: 1, g: 1, b: 0 }, tintIntensity: 0.2 }
