import { ColorManagement } from 'three'

// Colours of models and presets are used as they stand. With management on, every constant colour that is
// made from a number or a text would be converted and come out darker.
ColorManagement.enabled = false

export * from 'three'
export { DDSLoader } from 'three/examples/jsm/loaders/DDSLoader.js'
