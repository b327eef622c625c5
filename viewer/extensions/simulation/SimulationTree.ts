/*
 * Gives both simulation trees their link to the gallery panel, which answers what an object is.
 * Subclasses decide by it what to include and what a click does.
 */
import type { StructureOptions } from '../../ui/panels/ModelStructurePanel'
import { ViewerModelStructurePanel } from '../../ui/panels/ViewerModelStructurePanel'
import type { GalleryPanel } from './GalleryPanel'
import type { Simulation } from './Simulation'

/** A tree of some of the model's objects. The gallery panel knows what belongs to the simulation. */
export abstract class SimulationTree extends ViewerModelStructurePanel {
  /**
   * Until it is set, no object counts as a result and no study is expanded.
   */
  simGalleryPanel: GalleryPanel | null = null

  constructor(
    readonly ext: Simulation,
    title: string,
    options?: StructureOptions,
  ) {
    super(ext.viewer, title, options)
  }

  setGallery(gallery: GalleryPanel | null): void {
    this.simGalleryPanel = gallery
  }

  isSimResultsNode(node: number): boolean {
    return this.simGalleryPanel?.isSimResultsNode(node) ?? false
  }

  expandStudyNode(): void {
    const study = this.simGalleryPanel?.simDef?.studyNode
    // Compared with undefined because 0 is a valid id.
    if (study !== undefined) this.tree?.setCollapsed(study, false)
  }
}
