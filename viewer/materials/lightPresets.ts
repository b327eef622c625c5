type Triple = readonly [number, number, number]
/** Red, green and blue of the top, then of the bottom, from 0 to 255. */
export type BackgroundGradient = [number, number, number, number, number, number]

/** In the order of the lists that show them. "Custom" takes the colours that a user mixes. */
export const BackgroundPresets = {
  'Brakka Grey': [230, 230, 230, 150, 150, 150],
  'Sky Blue': [226, 244, 255, 156, 172, 180],
  Snow: [181, 186, 199, 181, 186, 199],
  Midnight: [41, 76, 120, 1, 2, 3],
  White: [255, 255, 255, 255, 255, 255],
  DraftelModel: [30, 40, 48, 30, 40, 48],
  'Dark Grey': [51, 51, 51, 51, 51, 51],
  'Dark Sky': [51, 51, 51, 51, 51, 51],
  'Infinity Pool': [255, 255, 255, 255, 255, 255],
  Tranquility: [0, 84, 166, 0, 84, 166],
  'Grey Room': [129, 129, 129, 129, 129, 129],
  'Photo Booth': [237, 237, 237, 237, 237, 237],
  'Quib SBS': [1, 1, 1, 90, 90, 90],
  Plaza: [79, 102, 130, 79, 102, 130],
  Custom: [230, 230, 230, 150, 150, 150],
} satisfies Record<string, BackgroundGradient>

export interface LightPreset {
  /** Saved views and model files name a preset by this text. */
  name: string
  /** Stem of the names of its two environment files. Without them the background's colours light the model. */
  path: string | null
  /** Encoding of the environment files, a part of their names. */
  type?: 'logluv'
  /** 0 leaves colours as they are, 1 compresses their luminance, 2 each channel for itself. */
  tonemap: 0 | 1 | 2
  /** Exposure, log2: the environment is about this much brighter than white paint should look. */
  E_bias: number
  directLightColor: Triple
  ambientColor?: Triple
  /** Strength of the directional light; 0 switches off both lights. */
  lightMultiplier: number
  /** Where the directional light shines, in the camera's frame. */
  lightDirection?: Triple
  bgColorGradient: BackgroundGradient
  /** Ghosted objects are dark grey instead of white. */
  darkerFade: boolean
  /** Of the environment about the vertical axis, radians. */
  rotation: number
  saoRadius?: number
  saoIntensity?: number
}

const WHITE: Triple = [1, 1, 1]
const GREY: Triple = [0.5, 0.5, 0.5]
const WARM: Triple = [1, 0.84, 0.67]
const FAINT: Triple = [0.03125, 0.03125, 0.03125]
const FROM_ABOVE: Triple = [0.1, -0.55, -1]

const colors = { path: null, tonemap: 0, E_bias: 0, lightMultiplier: 1, rotation: 0 } as const
const environment = { type: 'logluv', tonemap: 1, rotation: 0 } as const
/** Lit by its environment alone. */
const studio = { ...environment, lightMultiplier: 0, ambientColor: FAINT, darkerFade: true } as const
/** Has a light that moves with the camera. */
const withLamp = { ...environment, ambientColor: FAINT, lightDirection: FROM_ABOVE } as const

/** Preferences keep a preset's place in this list. */
export const LightPresets: LightPreset[] = [
  {
    ...colors,
    name: 'Simple Grey',
    directLightColor: WARM,
    ambientColor: [0.8, 0.9, 1],
    bgColorGradient: BackgroundPresets['Brakka Grey'],
    darkerFade: false,
  },
  {
    ...studio,
    name: 'Sharp Highlights',
    path: 'SharpHighlights',
    E_bias: -9,
    directLightColor: GREY,
    bgColorGradient: BackgroundPresets['Photo Booth'],
  },
  {
    ...withLamp,
    name: 'Dark Sky',
    path: 'DarkSky',
    E_bias: -1,
    directLightColor: WHITE,
    lightMultiplier: 1,
    bgColorGradient: BackgroundPresets['Dark Sky'],
    darkerFade: false,
  },
  {
    ...withLamp,
    name: 'Grey Room',
    path: 'GreyRoom',
    E_bias: -1,
    directLightColor: WHITE,
    lightMultiplier: 0.5,
    bgColorGradient: BackgroundPresets['Grey Room'],
    darkerFade: true,
  },
  {
    ...withLamp,
    name: 'Photo Booth',
    path: 'PhotoBooth',
    E_bias: 0,
    directLightColor: WHITE,
    lightMultiplier: 0.5,
    bgColorGradient: BackgroundPresets['Photo Booth'],
    darkerFade: true,
  },
  {
    ...withLamp,
    name: 'Tranquility',
    path: 'TranquilityBlue',
    E_bias: -1,
    directLightColor: WHITE,
    lightMultiplier: 0.5,
    bgColorGradient: BackgroundPresets.Tranquility,
    darkerFade: false,
  },
  {
    ...withLamp,
    name: 'Infinity Pool',
    path: 'InfinityPool',
    E_bias: -1,
    directLightColor: WARM,
    lightMultiplier: 0.5,
    bgColorGradient: BackgroundPresets['Infinity Pool'],
    darkerFade: false,
  },
  {
    ...colors,
    name: 'Simple White',
    directLightColor: WHITE,
    ambientColor: [0.9, 0.9, 0.9],
    bgColorGradient: BackgroundPresets.White,
    darkerFade: true,
    saoRadius: 0.06,
    saoIntensity: 0.15,
  },
  {
    ...environment,
    name: 'Riverbank',
    path: 'riverbank',
    E_bias: -5.7,
    directLightColor: WHITE,
    lightMultiplier: 0,
    bgColorGradient: BackgroundPresets['Sky Blue'],
    darkerFade: false,
  },
  {
    ...environment,
    name: 'Contrast',
    path: 'IDViz',
    E_bias: 0,
    directLightColor: WHITE,
    lightMultiplier: 0,
    bgColorGradient: BackgroundPresets.Midnight,
    darkerFade: false,
  },
  {
    ...studio,
    name: 'Rim Highlights',
    path: 'RimHighlights',
    E_bias: -9,
    directLightColor: GREY,
    bgColorGradient: BackgroundPresets['Photo Booth'],
  },
  ...['Cool Light', 'Warm Light', 'Soft Light', 'Grid Light'].map(
    (name): LightPreset => ({
      ...studio,
      name,
      path: name.replace(' ', ''),
      E_bias: -9,
      directLightColor: WHITE,
      bgColorGradient: BackgroundPresets['Brakka Grey'],
    }),
  ),
  {
    ...studio,
    name: 'Plaza',
    path: 'Plaza',
    E_bias: -14,
    directLightColor: [0.9, 0.9, 1],
    bgColorGradient: BackgroundPresets.Plaza,
    darkerFade: false,
  },
  {
    ...studio,
    name: 'Snow Field',
    path: 'SnowField',
    E_bias: -10.461343,
    directLightColor: WHITE,
    bgColorGradient: BackgroundPresets.Snow,
    darkerFade: false,
  },
]

export const DefaultLightPreset = 1
export const DefaultLightPreset2d = 0

/** The two environment files of a preset, from the resource root. */
export function environmentFiles({
  path,
  type,
}: LightPreset): { radiance: string; irradiance: string } | null {
  if (!path) return null
  const file = (part: string) => `res/environments/${path}_${part}.${type}.dds`
  return { radiance: file('mipdrop'), irradiance: file('irr') }
}
