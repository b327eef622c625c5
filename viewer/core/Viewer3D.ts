import { ExtensionMixin } from './ExtensionMixin'
export abstract class Viewer3D extends ExtensionMixin {}
