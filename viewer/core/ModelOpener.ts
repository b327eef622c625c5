import { callPage } from '../foundation/callPage'
import type { FileLoaderClass, LoadErrorCallback } from '../foundation/FileLoader'
import { FileLoaderManager } from '../foundation/FileLoaderManager'
import type { LoadOptions } from '../loading/LoadOptions'
import type { RenderModel } from '../scene/RenderModel'
import { ErrorCodes } from '../shared/errorCodes'
import { GEOMETRY_LOADED_EVENT, MODEL_UNLOADED_EVENT } from '../shared/eventNames'
import type { Viewer3D } from './Viewer3D'
import { endLooksOfView } from './ViewerState'
import { popOrbitHotkey, pushOrbitHotkey } from './viewerHotkeys'

export interface ModelLoadOptions extends LoadOptions {
  /** In place of the loader that is registered for the file's extension. */
  fileLoader?: FileLoaderClass
}

/** Opens model files in the viewer. Their loaders are kept, so that a load can end before its model is there. */
export class ModelOpener {
  /** A page's own loader may be no more than a `loadFile`. */
  private readonly loaders = new Set<{ dtor?(): void }>()

  constructor(private readonly viewer: Viewer3D) {
    viewer.addEventListener(GEOMETRY_LOADED_EVENT, ({ model }) => {
      const { impl } = viewer
      impl.drawMissing()
      if (!model.is2d() && impl.linesHidden) impl.hideLines(true)
    })
    viewer.addEventListener(MODEL_UNLOADED_EVENT, ({ model }) => {
      if (model.loader) this.loaders.delete(model.loader)
      if (viewer.model === model) viewer.model = viewer.impl.model
      if (!viewer.impl.model) endLooksOfView(viewer)
    })
  }

  /** Answers whether the load has started. An error may also follow a success: then the model has holes. */
  open(
    url: string,
    options: ModelLoadOptions | null | undefined,
    onSuccess: (() => void) | undefined,
    tell: LoadErrorCallback,
  ): boolean {
    const LoaderClass = options?.fileLoader ?? FileLoaderManager.getFileLoaderForExtension(fileExtension(url))
    if (!LoaderClass) {
      this.viewer.showSpinner(false)
      tell(ErrorCodes.BAD_DATA, `There is no loader for ${url}.`)
      return false
    }
    const loader = new LoaderClass(this.viewer.impl)
    this.loaders.add(loader)
    return loader.loadFile(
      url,
      options ?? {},
      (model) => {
        if (!this.loaders.has(loader)) return
        this.show(model as RenderModel)
        callPage(() => onSuccess?.())
      },
      (...error) => {
        if (!this.loaders.has(loader)) return
        this.viewer.showSpinner(false)
        callPage(() => tell(...error))
      },
    )
  }

  /** Whatever is still on its way changes nothing any more. */
  end(): void {
    const running = [...this.loaders]
    this.loaders.clear()
    for (const loader of running) loader.dtor?.()
  }

  private show(model: RenderModel): void {
    const { viewer } = this
    viewer.model = model
    viewer.impl.addModel(model)
    viewer.showSpinner(false)
    if (model.is2d()) viewer.activateLayerState('Initial')
    if (viewer.impl.is2d) popOrbitHotkey(viewer)
    else pushOrbitHotkey(viewer)
  }
}

/** In small letters. It chooses the loader. */
export function fileExtension(url: string): string | undefined {
  return /\.([a-z0-9]+)$/.exec(url.toLowerCase())?.[1]
}
