import { MeasureExtension } from './measure/MeasureExtension'
import { MeasurePanel } from './measure/MeasurePanel'
import { MeasureTool } from './measure/MeasureTool'
import { Snapper } from './measure/Snapper'

/** What classic host pages find of this floor, by the path of the namespace. */
export const published = {
  'Kelvoran.Viewing.Extensions.Measure': { MeasureExtension, MeasurePanel, MeasureTool, Snapper },
}
