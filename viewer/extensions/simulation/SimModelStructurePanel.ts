import { SimulationTree } from './SimulationTree'

/** The objects of the simulated model, in place of the viewer's own tree. */
export class SimModelStructurePanel extends SimulationTree {
  isSimStudyNode(node: number): boolean {
    return this.simGalleryPanel?.isSimStudyNode(node) ?? false
  }

  isModelNode(node: number): boolean {
    return this.simGalleryPanel?.isModelNode(node) ?? false
  }

  /** All that belongs to the simulation lies below the study. */
  override shouldInclude(node: number): boolean {
    return !this.isSimStudyNode(node)
  }

  /** The whole model stays visible, with the object marked in it. */
  override onClick(node: number, event: MouseEvent): void {
    super.onClick(node, event)
    const { simGalleryPanel } = this
    simGalleryPanel?.setModelNodesVisible(true)
    simGalleryPanel?.hightlightNode(node, true)
    simGalleryPanel?.hideSimulation()
  }
}
