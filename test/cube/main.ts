/*
 * Shows one model in a bare viewer with the orientation cube, and lets a row of buttons switch its
 * tools and its language. The viewer and the cube's controls are made at once, but the model, the
 * tools, the cube and the buttons wait for the callback of `Initializer`. Three extra tools are
 * registered there with the viewer's tool controller.
 */
import { currentLanguage, setLanguage } from '../../viewer/foundation/i18n'
import { FovTool, HotGestureTool, Initializer, runtime, Viewer3D, WorldUpTool } from '../../viewer/full'
import { CubrixUi } from '../../viewer/ui/CubrixUi'

/** A page to try the orientation cube and further tools on, without a toolbar: `npx vite test/cube`. */
export const viewer = new Viewer3D(document.body, {})
/**
 * `Object.assign` returns the viewer itself, so `controls` and `viewer` share one object, which
 * now answers `null` for its property panel.
 */
export const controls = new CubrixUi(Object.assign(viewer, { getPropertyPanel: () => null }))

const model = new URL('../../data/models/office.vkt', import.meta.url).href
runtime.JOV_RESOURCE_ROOT = '/'
Initializer({ document: model, env: '', language: 'zh-HANS' }, () => {
  viewer.start()
  viewer.loadModel(model)
  const { toolController: controller } = viewer
  const borrowing = new HotGestureTool(viewer)
  for (const tool of [borrowing, new FovTool(viewer), new WorldUpTool(viewer.impl, viewer)]) {
    controller.registerTool(tool)
  }
  // Activated by name, so it has to be registered first.
  controller.activateTool(borrowing.getName())
  controls.create()
  controls.displayCubrix(true)

  const choices = document.createElement('nav')
  const add = (name: string, choose: () => void) => {
    const button = document.createElement('button')
    button.textContent = name
    button.onclick = choose
    choices.append(button)
  }
  add('旋转', () => viewer.setActiveNavigationTool('orbit'))
  add('焦距', () => viewer.setActiveNavigationTool('fov'))
  add('倾斜', () => viewer.setActiveNavigationTool('worldup'))
  // English turns to Chinese, and whatever else is set turns to English.
  add('中文 / English', () => setLanguage(currentLanguage() === 'en' ? 'zh-HANS' : 'en'))
  viewer.container.append(choices)
})
