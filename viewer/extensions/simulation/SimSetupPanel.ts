import type { StructureOptions } from '../../ui/panels/ModelStructurePanel'
import type { Simulation } from './Simulation'
import { SimulationTree } from './SimulationTree'

/** Beside the model's own tree, or over it where the results need the room. */
const LEFT = 'min(350px, max(10px, 100% - 700px))'

/** The study with its constraints and loads. */
export class SimSetupPanel extends SimulationTree {
  constructor(ext: Simulation, title: string, options?: StructureOptions) {
    super(ext, title, options)
    this.container.style.left = LEFT
  }

  override createUI(): void {
    super.createUI()
    this.setTitle('Simulation Setup', { localizeTitle: true })
  }

  /** Only the first component counts as the model: further ones are listed. */
  isModelNode(node: number): boolean {
    return node === this.simGalleryPanel?.simDef?.modelNodes[1]
  }

  override shouldInclude(node: number): boolean {
    return !this.isSimResultsNode(node) && !this.isModelNode(node)
  }

  override onClick(node: number, event: MouseEvent): void {
    super.onClick(node, event)
    this.simGalleryPanel?.setSimObjectsVisibility(node)
  }
}
