/*
 * Gathers size and timing figures of a loaded model into one record for the runtime's logger;
 * without a logger the record isn't even built.
 */
import { runtime } from '../foundation/runtime'
import type { RenderModel } from '../scene/RenderModel'
import type { LoaderHost } from './LoaderHost'

/** Tells the usage log of a load that is complete; `loadTime` in milliseconds. */
export function logLoad(model: RenderModel, host: LoaderHost, urn: string, loadTime: number): void {
  const geometries = model.getGeometryList()
  // Drawings report no fragment count, and their fragment list is not asked for.
  const isDrawing = model.is2d()
  runtime.logger?.log(
    {
      category: 'model_load_stats',
      is_q2d: isDrawing,
      has_ombrel: host.matman().hasOmbrel,
      load_time: loadTime,
      geometry_size: geometries.geomMemory,
      meshes_count: geometries.geoms.length,
      fragments_count: isDrawing ? undefined : model.getFragmentList().getCount(),
      urn,
    },
    true,
  )
}
