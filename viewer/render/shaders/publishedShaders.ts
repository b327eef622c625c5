/*
 * Gathers shader definitions, expanded chunks and empty `init_` functions in one record, built
 * once while the module loads. Where names collide, the later entry wins, so a chunk or an
 * initialiser would replace an export of a shader module.
 */
import { withChunks } from './chunks'
import * as groundShaders from './groundShaders'
import { LineShader } from './lineShader'
import { OmbrelShader } from './ombrelShader'
import * as postShaders from './postShaders'
import * as sceneShaders from './sceneShaders'

/**
 * Published name to chunk name. The value `tonemap` becomes the source `#include <tonemap>`, which
 * `withChunks` gets to expand, so the value has to be a name that it can resolve.
 */
const CHUNKS = {
  PackDepthShaderChunk: 'packDepth',
  TonemapShaderChunk: 'tonemap',
  OrderedDitheringShaderChunk: 'orderedDithering',
  CutPlanesShaderChunk: 'cutPlanes',
  PackNormalsShaderChunk: 'packNormals',
  HatchPatternShaderChunk: 'hatchPattern',
  EnvSamplingShaderChunk: 'envSampling',
  IdOutputShaderChunk: 'idOutput',
  FinalOutputShaderChunk: 'finalOutput',
}

/** Classic pages call these before they use a shader. All stand from the start. */
const INITIALISERS = [
  'ShaderChunks',
  'GlimmetPhongShader',
  'GlimmetOmbrelShader',
  'GlimmetBasicShader',
  'BackgroundShader',
  'NormalsShader',
  'LineShader',
  'CopyShader',
  'BlendShader',
  'FXAAShader',
  'CelShader',
  'SAOMinifyShader',
  'SAOShader',
  'SAOBlurShader',
  'GaussianShader',
  'GroundShader',
  'GroundReflectionShader',
]

/** The shader library under the names that classic pages know. */
export const publishedShaders: Record<string, unknown> = {
  ...postShaders,
  ...sceneShaders,
  ...groundShaders,
  LineShader,
  OmbrelShader,
  GroundReflectionDrawShader: postShaders.CopyShader,
  ...Object.fromEntries(
    Object.entries(CHUNKS).map(([name, file]) => [name, withChunks(`#include <${file}>`)]),
  ),
  ...Object.fromEntries(INITIALISERS.map((name) => [`init_${name}`, () => {}])),
}
